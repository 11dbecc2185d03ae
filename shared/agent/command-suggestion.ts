import { z } from "zod";
import { nonEmptyText } from "../schemas.ts";

/** A command that the host may run. */
export const CommandSuggestion = z.object({
  id: nonEmptyText,
  label: z.string(),
  /** The command line as shown. */
  command: z.string(),
  /** `HOST_NATIVE_EXECUTABLE` marks an action of the host itself, named by its first argument. */
  executable: nonEmptyText,
  args: z.array(z.string()),
  /** Without one the command runs in the session's workspace. */
  workingDirectory: z.string().optional(),
  environment: z.record(nonEmptyText, z.string().nullable()).optional(),
  reason: z.string(),
  permissionLevel: z.enum(["safe", "approval_required"]),
});
export type CommandSuggestion = z.infer<typeof CommandSuggestion>;

export const HOST_NATIVE_EXECUTABLE = "__quenvara_host__";

export const isCommandSuggestion = (value: unknown): value is CommandSuggestion =>
  CommandSuggestion.safeParse(value).success;
