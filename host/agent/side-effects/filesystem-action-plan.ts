// A file operation that the host carries out itself, as it is approved, fingerprinted and run.
import { z } from "zod";
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import { perRecord } from "../../core/records/per-record.ts";

const WritePlan = z.object({
  kind: z.literal("write_file"),
  destinationPath: z.string(),
  content: z.string(),
  encoding: z.enum(["utf8", "base64"]),
  createParentDirectories: z.boolean().optional(),
  /** Written only over the file with this SHA-256: the one from which an edit was made. */
  replaces: z.string().optional(),
});
export type FileWritePlan = z.infer<typeof WritePlan>;

export const FilesystemActionPlan = z.discriminatedUnion("kind", [
  WritePlan,
  z.object({
    kind: z.literal("edit_file"),
    destinationPath: z.string(),
    oldText: z.string(),
    newText: z.string(),
  }),
  z.object({
    kind: z.enum(["copy_file", "move_file", "copy_directory", "move_directory"]),
    sourcePath: z.string(),
    destinationPath: z.string(),
    createParentDirectories: z.boolean().optional(),
  }),
]);
export type FilesystemActionPlan = z.infer<typeof FilesystemActionPlan>;
export type FileEditPlan = Extract<FilesystemActionPlan, { kind: "edit_file" }>;
export type FileTransferPlan = Extract<FilesystemActionPlan, { sourcePath: string }>;

/** The plan with the members of its kind alone, or null. */
export function parsedFilesystemActionPlan(value: unknown): FilesystemActionPlan | null {
  return FilesystemActionPlan.safeParse(value).data ?? null;
}

/** The plan that a host-native suggestion carries as its second argument. */
export const filesystemActionPlanFromSuggestion = perRecord(
  ({ executable, args: [action, plan] }: CommandSuggestion): FilesystemActionPlan | null => {
    if (executable !== HOST_NATIVE_EXECUTABLE || action !== "filesystem-action" || !plan) return null;
    try {
      return parsedFilesystemActionPlan(JSON.parse(plan));
    } catch {
      // A text that is no JSON carries no plan either.
      return null;
    }
  },
);
