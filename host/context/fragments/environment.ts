import { dayLabel } from "../../../shared/text/time-labels.ts";
import type { FragmentContext } from "./fragment.ts";

const shells: Partial<Record<NodeJS.Platform, string>> = { win32: "powershell", darwin: "zsh" };

let knownZone: { offset: number; name: string } | undefined;

/** Asking takes a while and every request names the zone, so it is asked again only when the clock has been shifted. */
function timeZoneAt(now: Date): string {
  const offset = now.getTimezoneOffset();
  if (knownZone?.offset !== offset) {
    knownZone = { offset, name: Intl.DateTimeFormat().resolvedOptions().timeZone || "unknown" };
  }
  return knownZone.name;
}

export function environmentLines(context: FragmentContext, platform: NodeJS.Platform, now: Date): string[] {
  return [
    `  <cwd>${escapeXml(context.workspacePath || "Not selected")}</cwd>`,
    `  <shell>${shells[platform] ?? "bash"}</shell>`,
    `  <current_date>${dayLabel(now)}</current_date>`,
    `  <timezone>${escapeXml(timeZoneAt(now))}</timezone>`,
    context.suppressNetworkSearch
      ? '  <network enabled="false">Network is disabled for this turn. Do not call search_web or fetch_url.</network>'
      : '  <network enabled="true" />',
  ];
}

/** Only what could end the element: the model uses the path as it reads it. */
function escapeXml(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
