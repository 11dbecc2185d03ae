import { z } from "zod";
import { count } from "../schemas.ts";

/** A program of the project that git would start for a commit. */
export const CommitProgram = z.object({
  /** The hook's file, or the setting with its value. */
  name: z.string(),
  /** Differs once the program has been written to. */
  stamp: z.string(),
});
export type CommitProgram = z.infer<typeof CommitProgram>;

/** What a commit takes in and what it starts, as both were when the approval was staged. */
export const CommitContents = z.object({
  /** Or the commit that is checked out without one. */
  branch: z.string().optional(),
  fileCount: count,
  /** The first of them, below the workspace. */
  files: z.array(z.string()),
  /** One for each file, which differs once the file has been written to. */
  stamps: z.array(z.string()).optional(),
  programs: z.array(CommitProgram),
  /** What differs from the commit that the user has allowed, by name. */
  changed: z.array(z.string()).optional(),
  /** The user allowed the commit, but none of these programs. */
  withoutPrograms: z.boolean().optional(),
});
export type CommitContents = z.infer<typeof CommitContents>;
