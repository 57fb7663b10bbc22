/** Helpers for building requests. The start page uses them, too, for the requests that it sends before the app runs. */

/**
 * Adds parameters to the query of a URL. A list becomes several parameters with the same name, and an object becomes
 * JSON. Null and undefined are left out.
 */
export function withQuery(url: string, params: Record<string, unknown>): string {
  const query = new URLSearchParams();
  for (const [name, values] of Object.entries(params)) {
    for (const value of [values].flat()) {
      if (value != null) query.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value));
    }
  }
  return String(query) ? url + (url.includes('?') ? '&' : '?') + query : url;
}

export const joinUrl = (host: string, path: string): string => host.replace(/\/$/, '') + '/' + path.replace(/^\//, '');

/** Returns headers that tell the back end which build of the app has sent the request. */
export function versionHeaders({ release, git_commit } = qv.build): Record<string, string> {
  return {
    ...(release && { 'x-client-version': release }),
    ...(git_commit && { 'x-client-commit': git_commit.slice(0, 7) }),
  };
}
