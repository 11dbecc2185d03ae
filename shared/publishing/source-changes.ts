// What a user has changed on a page whose project is to be changed and built again.
import { z } from "zod";

const SourceChange = z.object({
  /** A text of the page, or the address of a picture. */
  from: z.string().min(1),
  to: z.string(),
  /** Among the page's texts that read the same, from 0. */
  position: z.number(),
  count: z.number(),
  /** The page's title reads the same too. */
  isTitle: z.boolean(),
});
export type SourceChange = z.infer<typeof SourceChange>;

export const HtmlStudioChanges = z.object({
  sourceHtmlPath: z.string(),
  texts: z.array(SourceChange).max(5_000),
  /** Their `to` is a data URL. */
  pictures: z.array(SourceChange).max(500),
  /** The user knows that places change which read the same and weren't edited. */
  changesAlike: z.boolean().optional(),
});
export type HtmlStudioChanges = z.infer<typeof HtmlStudioChanges>;

export type HtmlStudioRebuild =
  | { status: "built"; changedFiles: string[] }
  /** Nothing was changed: this text has no certain place in the source. */
  | { status: "unplaced"; text: string }
  /** Nothing was changed yet: the page shows this text `count` times, and all of them would change. */
  | { status: "shown-again"; text: string; count: number }
  /** The source is as it was before. */
  | { status: "build-failed"; output: string }
  /** Likewise: the build went well, but has not written this page anew. */
  | { status: "page-unchanged" };
