/** A topic or a command, as the help lists and explains it. */
export interface HelpEntry {
  id: string;
  group: string;
  title: string;
  summary: string;
  iconClass: string;
  steps: string[];
  /** What the search reads beside the texts that are shown. */
  keywords: string[];
}

export function matchesQuery({ title, summary, group, keywords }: HelpEntry, query: string): boolean {
  const wanted = query.trim().toLocaleLowerCase();
  return [title, summary, group, ...keywords].some((text) => text.toLocaleLowerCase().includes(wanted));
}
