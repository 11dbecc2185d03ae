// Commands that operate the connected phone: they get its address, and their steps are logged.
import { win32 } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { PhoneAgentEvent, PhoneEnvironment } from "../../../shared/phone-agent.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { redactSensitiveText } from "../results/redact.ts";

/** A call of the phone's bridge program, by its name or by the variable that holds its path. */
export function isPhoneAgentCommandSuggestion({ executable, command }: CommandSuggestion): boolean {
  const program = win32.basename(executable).toLowerCase();
  return /^adb(\.exe)?$/.test(program) || /(^|[\s;&|(])adb(\.exe)?\s|\bPHONE_(AGENT|HARNESS)_ADB\b/.test(command);
}

export const phoneEnvironmentOf = (host: CorvantaBackendHost, suggestion: CommandSuggestion): PhoneEnvironment =>
  (isPhoneAgentCommandSuggestion(suggestion) && host.options.phoneAgentEnvironment?.()) || {};

/** Does nothing for a command that doesn't operate the phone. */
export function logPhoneCommand(
  host: CorvantaBackendHost,
  event: PhoneAgentEvent["event"],
  sessionId: string,
  suggestion: CommandSuggestion,
  details: Record<string, string | number | null> = {},
): void {
  const { phoneAgentLog } = host.options;
  if (!phoneAgentLog || !isPhoneAgentCommandSuggestion(suggestion)) return;
  const { PHONE_AGENT_SERIAL: serial, PHONE_AGENT_ADB: adbPath } = phoneEnvironmentOf(host, suggestion);
  const texts = Object.entries({ command: suggestion.command, ...details }).map(([name, value]) => [
    name,
    typeof value === "string" ? redactSensitiveText(value) : value,
  ]);
  phoneAgentLog({
    event,
    sessionId,
    commandId: suggestion.id,
    label: suggestion.label,
    serial,
    ...(event === "execution_started" && { adbPath }),
    ...Object.fromEntries(texts),
  });
}
