/** What requests are made of, also those that the start page sends before the app runs. */

/** Lists repeat the name, records travel as JSON text, missing values stay away. */
export function withQuery(url: string, params: Record<string, unknown>): string {
  const query = new URLSearchParams();
  for (const [name, values] of Object.entries(params)) {
    for (const value of [values].flat()) {
      if (value != null) query.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value));
    }
  }
  return String(query) ? url + (url.includes('?') ? '&' : '?') + query : url;
}

export const join = (host: string, path: string): string => host.replace(/\/$/, '') + '/' + path.replace(/^\//, '');

/** From which build a request comes. */
export function buildHeaders({ release, git_commit } = qv.build): Record<string, string> {
  return {
    ...(release && { 'x-client-version': release }),
    ...(git_commit && { 'x-client-commit': git_commit.slice(0, 7) }),
  };
}
