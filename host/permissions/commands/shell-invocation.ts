import { isDeepStrictEqual } from "node:util";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { buildShellInvocation } from "../../actions/platform/platform-runtime.ts";
import type { Platform } from "../../core/platform.ts";

/** True when the suggestion is the platform shell running the suggestion's own command text, and nothing more. */
export function isShellInvocation({ executable, args, command }: CommandSuggestion, platform: Platform): boolean {
  const invocation = buildShellInvocation(platform, command);
  return executable === invocation.executable && isDeepStrictEqual(args, invocation.args);
}
