/*
 * Words a diagnostics snapshot as lines of plain text, once as a short summary and once as a
 * longer report to copy. Both take the model line from `providerSummary` and end their own lines
 * with those of the logs, though from different functions. The report adds the versions, the
 * route, the session, the state path and the build, but leaves out the time of the last check.
 */
import type { DiagnosticsSnapshot } from "../../../shared/session/bootstrap-data.ts";
import type { ShellInfo } from "../../../shared/window/shell-info.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { diagnosticsLogCopyLines, diagnosticsLogLines } from "../logs/log-cards.ts";
import { shortTime } from "../surface/short-time.ts";
import { t } from "./texts.ts";

export const applicationLine = ({ appName, version }: ShellInfo): string => `${appName} ${version}`;

export const runtimeLine = (info: ShellInfo): string =>
  `Desktop ${info.hostRuntimeVersion} · Chromium ${info.browserEngineVersion} · Node ${info.scriptRuntimeVersion}`;

/** The host words a working route in English and a missing one in Chinese. */
export function providerSummary({ summary }: DiagnosticsSnapshot["provider"]): string {
  // "A is ready for reasoning. B is ready for image understanding." yields "A" and "B". Any other
  // wording gives no match, and the empty array leaves both names undefined.
  const [, reasoning, vision] =
    /^(.+) is ready for reasoning\. (.+) is ready for image understanding\.$/.exec(summary) ?? [];
  // The sentence has to match as a whole; otherwise the host's summary goes through `translated`
  // instead.
  return reasoning && vision ? t("route.ready", { reasoning, vision }) : translated(summary);
}

export function diagnosticsSummary(diagnostics: DiagnosticsSnapshot): string {
  const { provider, workspacePath, lastCommandSummary } = diagnostics;
  // With `||` an empty path or command counts as missing, too, and gets its placeholder.
  return [
    t("line.model", { value: providerSummary(provider) }),
    t("line.checked", { value: shortTime(provider.lastCheckedAt) ?? t("unrecorded") }),
    t("line.workspace", { value: workspacePath || t("unselected") }),
    t("line.command", { value: lastCommandSummary || t("none") }),
    ...diagnosticsLogLines(diagnostics),
  ].join("\n");
}

/** What a user sends to support: versions, states and paths, and nothing of the account or the settings. */
export function helpDiagnosticsCopy(diagnostics: DiagnosticsSnapshot, info: ShellInfo): string {
  const { provider, workspacePath, activeSessionId, lastCommandSummary, statePath } = diagnostics;
  return [
    t("report"),
    t("line.application", { value: applicationLine(info) }),
    t("line.runtime", { value: runtimeLine(info) }),
    t("line.model", { value: providerSummary(provider) }),
    t("line.route", { value: provider.routeLabel }),
    t("line.workspace", { value: workspacePath || t("unselected") }),
    t("line.session", { value: activeSessionId || t("none") }),
    t("line.command", { value: lastCommandSummary || t("none") }),
    t("line.state", { value: statePath || t("none") }),
    ...diagnosticsLogCopyLines(diagnostics),
    t("line.build", { value: info.buildStamp }),
  ].join("\n");
}
