/*
 * Turns the log locations of a diagnostics snapshot into what the user reads about them: cards for
 * the settings page and plain lines for a copied report. Each location gets its status from the
 * function registered for its id, which compares what is recorded now with what is requested. The
 * lines are built from the cards, so both show the same status. A null snapshot gives empty lists
 * rather than an error.
 */
import type { DiagnosticsSnapshot, LogLocation } from "../../../shared/session/bootstrap-data.ts";
import { t } from "./texts.ts";

interface LogStatus {
  statusLabel: string;
  tone: "ok" | "pending" | "warn";
  hint: string | null;
}

export interface DiagnosticsLogCard extends LogStatus, Pick<LogLocation, "id" | "path"> {
  title: string;
  purpose: string;
  submitWhen: string;
  openLabel: string;
}

type Logs = Pick<DiagnosticsSnapshot, "logLocations"> | null;

function backendStatus({ recording, requested }: LogLocation): LogStatus {
  // While the log is recording, requested isn't looked at, so the card reads the same whatever was
  // asked for.
  if (recording) return { statusLabel: t("status.recording"), tone: "ok", hint: null };
  if (requested) return { statusLabel: t("status.starting"), tone: "pending", hint: t("backend.starting") };
  return { statusLabel: t("status.off"), tone: "warn", hint: t("backend.off") };
}

function evaluationStatus({ recording, requested }: LogLocation): LogStatus {
  // Compared with false itself because requested may be undefined, which must not read as a
  // request to stop. This has to come before the plain recording case, which would otherwise catch
  // it.
  if (recording && requested === false)
    return { statusLabel: t("status.stopping"), tone: "pending", hint: t("evaluation.stopping") };
  if (recording) return { statusLabel: t("status.recording"), tone: "ok", hint: t("evaluation.recording") };
  if (requested) return { statusLabel: t("status.starting"), tone: "pending", hint: t("evaluation.starting") };
  return { statusLabel: t("status.offByDefault"), tone: "warn", hint: t("evaluation.off") };
}

/**
 * Typed over every log id, so a new id doesn't compile until it has a status. The shell log's
 * entry ignores the location, as its status is fixed.
 */
const statusOf: Record<LogLocation["id"], (location: LogLocation) => LogStatus> = {
  shell: () => ({ statusLabel: t("status.always"), tone: "ok", hint: null }),
  backend: backendStatus,
  evaluation: evaluationStatus,
};

export function describeDiagnosticsLogCards(snapshot: Logs): DiagnosticsLogCard[] {
  return (snapshot?.logLocations ?? []).map((location) => {
    const { id, path } = location;
    return {
      id,
      path,
      title: t(id),
      purpose: t(`${id}.purpose`),
      submitWhen: t(`${id}.when`),
      openLabel: t(id === "shell" ? "open.file" : "open.folder"),
      ...statusOf[id](location),
    };
  });
}

export function diagnosticsLogLocationsShareRoot(snapshot: Logs): boolean {
  // Lower case lets paths that differ only in case count as the same.
  const pathOf = (log: LogLocation["id"]) => snapshot?.logLocations.find(({ id }) => id === log)?.path.toLowerCase();
  // Removes the file name with the separator before it: "c:\logs\shell.log" becomes "c:\logs",
  // which equals a backend path of "c:\logs\" once its trailing separators are gone below.
  const shellFolder = pathOf("shell")?.replace(/[\\/][^\\/]*$/, "");
  // Without the check for undefined, a snapshot that lacks both logs would count as sharing a
  // folder.
  return shellFolder !== undefined && shellFolder === pathOf("backend")?.replace(/[\\/]+$/, "");
}

export const diagnosticsLogLines = (snapshot: Logs): string[] =>
  describeDiagnosticsLogCards(snapshot).map(({ title, statusLabel, path }) =>
    t("line", { title, status: statusLabel, path }),
  );

export const diagnosticsLogCopyLines = (snapshot: Logs): string[] => [
  ...diagnosticsLogLines(snapshot),
  ...(diagnosticsLogLocationsShareRoot(snapshot) ? [t("sameRoot")] : []),
];
