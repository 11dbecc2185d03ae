/** Title, what the case is good for, and the prompt. A value in brackets is one that the studio offers to replace. */
type Told = [title: string, summary: string, prompt: string];

export interface Case {
  /** A use, a style and a subject. */
  taxonomy: string;
  zh: Told;
  en: Told;
}

export type Cases = Record<string, Case>;
