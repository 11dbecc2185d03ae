import { messageTimeLabel } from "../../../shared/time-labels.ts";
import type { FragmentContext } from "./fragment.ts";

const shells: Partial<Record<NodeJS.Platform, string>> = { win32: "powershell", darwin: "zsh" };

/** Asking for it takes a while, and every request names it. */
let timeZone: string | undefined;

export function environmentLines(context: FragmentContext, platform: NodeJS.Platform, now: Date): string[] {
  timeZone ??= Intl.DateTimeFormat().resolvedOptions().timeZone || "unknown";
  return [
    `  <cwd>${escapeXml(context.workspacePath || "Not selected")}</cwd>`,
    `  <shell>${shells[platform] ?? "bash"}</shell>`,
    `  <current_date>${messageTimeLabel(now).slice(0, "YYYY-MM-DD".length)}</current_date>`,
    `  <timezone>${escapeXml(timeZone)}</timezone>`,
    context.suppressNetworkSearch
      ? '  <network enabled="false">Network is disabled for this turn. Do not call search_web or fetch_url.</network>'
      : '  <network enabled="true" />',
  ];
}

/** Only what could end the element: the model uses the path as it reads it. */
function escapeXml(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
