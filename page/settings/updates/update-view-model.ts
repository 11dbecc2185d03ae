/*
 * Translates a host snapshot into the texts, numbers and button names that the update section
 * draws, without touching the page or keeping state. The phase picks the headline and the actions.
 * A version, percentage or check time that is null comes out as a null label, so that the view can
 * leave it out or put another text there. isReadyToInstall() and blockerCopy() also serve the code
 * that announces and installs updates.
 */
import type {
  DesktopUpdateInstallBlocker,
  DesktopUpdatePhase,
  DesktopUpdateSnapshot,
} from "../../../shared/window/desktop-update.ts";
import { formatBytes } from "../../texts/byte-sizes.ts";
import { shortTime } from "../surface/short-time.ts";
import { t } from "./texts.ts";

/** The first is the one to do next. */
const offeredActions: Partial<Record<DesktopUpdatePhase, ("check" | "restart" | "later" | "force-restart")[]>> = {
  idle: ["check"],
  checking: ["check"],
  "not-available": ["check"],
  downloaded: ["restart"],
  "install-blocked": ["later", "force-restart"],
  error: ["check"],
};

/**
 * A blocked install still counts, so the restart can be asked for again; a null snapshot gives
 * false.
 */
export const isReadyToInstall = (snapshot: DesktopUpdateSnapshot | null): boolean =>
  snapshot?.phase === "downloaded" || snapshot?.phase === "install-blocked";

/**
 * A phase without an entry in offeredActions, such as "downloading", gets no buttons. A
 * downloadPercent of 104 is cut to 100.
 */
export function buildDesktopUpdateViewModel(snapshot: DesktopUpdateSnapshot) {
  const { phase, availableVersion: version, availableInternalVersion: build, downloadPercent } = snapshot;
  const checkedAt = shortTime(snapshot.checkedAt);
  return {
    ...headline(snapshot),
    currentVersionLabel: t("version", { version: snapshot.currentVersion, build: snapshot.currentInternalVersion }),
    availableVersionLabel: version !== null && build !== null ? t("version", { version, build }) : null,
    checkedAtLabel: checkedAt && t("checkedAt", { time: checkedAt }),
    progressPercent: downloadPercent === null ? null : Math.min(100, Math.max(0, downloadPercent)),
    progressLabel: progressLabel(snapshot),
    releaseNotes: snapshot.releaseNotes,
    blockerCopy: blockerCopy(snapshot.installBlockers),
    actionStatus: phase === "error" ? t(`failed.${snapshot.errorContext ?? "check"}`) : null,
    actions: offeredActions[phase] ?? [],
  };
}

function headline({ phase, errorContext, availableVersion }: DesktopUpdateSnapshot): { title: string; detail: string } {
  const version = availableVersion ?? "";
  if (phase !== "error") return { title: t(phase, { version }), detail: t(`${phase}.detail`) };
  if (errorContext === "download") return { title: t("available", { version }), detail: t("usable") };
  // After a failed check or install the title falls back to the running version; the cause is told
  // by actionStatus.
  return { title: t("idle"), detail: t("idle.detail") };
}

function progressLabel({ transferredBytes, totalBytes, bytesPerSecond }: DesktopUpdateSnapshot): string | null {
  if (transferredBytes === null && totalBytes === null && bytesPerSecond === null) return null;
  // With 1536 bytes transferred, 10752 in total and 1536 a second the label reads "1.5 KB / 11 KB
  // · 1.5 KB/s"; an unknown total or speed is left out.
  const total = totalBytes === null ? "" : ` / ${formatBytes(totalBytes)}`;
  const speed = bytesPerSecond === null ? "" : ` · ${formatBytes(bytesPerSecond)}/s`;
  return formatBytes(transferredBytes ?? 0) + total + speed;
}

export const blockerCopy = (blockers: readonly DesktopUpdateInstallBlocker[]): string =>
  blockers.map(({ label, detail }) => (detail ? t("blocker", { label, detail }) : label)).join("\n");
