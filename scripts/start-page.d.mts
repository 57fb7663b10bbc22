export interface StartPageData {
  title: string;
  mobileData: object;
  build: { release: string; git_commit: string };
  version?: string;
}
export function fillStartPage(page: string, data: StartPageData): string;
export function buildInformation(release: string): { release: string; git_commit: string };
