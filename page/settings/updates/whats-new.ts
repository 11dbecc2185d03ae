/*
 * Turns update snapshots into a modal dialog that offers to install a downloaded update. A
 * snapshot with an identity not seen before waits for a pause in typing, then opens the dialog,
 * which loads the changelog and draws again once the notes are there. The closures share `shown`,
 * `notes`, `requested` and `hasFailed`: the handlers change them and `render` reads them all,
 * drawing nothing while `shown` is null.
 */
import { render as draw, html, nothing } from "lit-html";
import type { DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import type { DocumentationPageResult } from "../../../shared/window/documentation-pages.ts";
import { createTypingPause } from "../../controls/floating/dialog-moment.ts";
import { holdEarlyPresses } from "../../controls/floating/early-press.ts";
import { createModal } from "../../controls/floating/modal.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { button, iconButton } from "../surface/layout.ts";
import { extractUpdateReleaseNotes } from "./release-notes.ts";
import { readSeenUpdates, updateIdentity, writeSeenUpdates } from "./seen-updates.ts";
import { t } from "./texts.ts";

export interface WhatsNewOptions {
  loadPage(page: "changelog"): Promise<DocumentationPageResult>;
  openDocumentation(page: "changelog"): void;
  requestUpdate(): Promise<void>;
}

export interface UpdateWhatsNew {
  onSnapshot(snapshot: DesktopUpdateSnapshot): void;
  /** Returns true if the dialog shows the failure, which it does while a request of its own runs. */
  reportUpdateError(): boolean;
}

interface AnnouncedUpdate {
  identity: string;
  version: string;
  /** The plain text that the release feed gives. */
  feedNotes: string | null;
}

/** A pause that long is no longer one between two words. */
const TYPING_PAUSE_MS = 10_000;

/**
 * The strings double as the last part of a text key, as in `new.loading`. Only an object carries
 * notes to draw; "unpublished" and "unavailable" bring up the retry button.
 */
type Notes = { title?: string; nodes: Node[] } | "loading" | "unpublished" | "unavailable";

/** Announces each downloaded update once, with its notes from the changelog. */
export function createUpdateWhatsNew(options: WhatsNewOptions): UpdateWhatsNew {
  const dialog = createModal("dialog whats-new", close);
  dialog.ariaLabel = "What's New";
  const seen = readSeenUpdates();
  // Closing the dialog or starting another load outdates the running one, so a late answer can't
  // overwrite the notes of a newer update.
  const loads = createLatestOnlyGuard();
  let shown: AnnouncedUpdate | null = null;
  let notes: Notes = "loading";
  /** The identity of the update that is being asked for. */
  let requested: string | null = null;
  let hasFailed = false;
  const whenTypingPauses = createTypingPause(TYPING_PAUSE_MS, mayBeTyping);
  const showsNow = holdEarlyPresses(dialog);

  function render(): void {
    // A request for the update may settle after the dialog was closed, and then there is nothing
    // to draw.
    if (!shown) return;
    // The retry button's callback runs later, when `shown` may have changed, so it holds on to
    // this constant.
    const announced = shown;
    const { version } = announced;
    const found = typeof notes === "object" ? notes : null;
    draw(
      html`<h2>What's New</h2>
        ${iconButton(t("new.close"), "ti ti-x", close)}
        <h3>${found?.title ?? t("new.version", { version })}</h3>
        <p>${t("new.text")}</p>
        <div class="release-notes" aria-busy=${notes === "loading"}>
          ${found?.nodes}
          <p role="status">${typeof notes === "string" ? t(`new.${notes}`) : nothing}</p>
          ${found || notes === "loading" ? nothing : button(t("new.retry"), () => loadNotes(announced))}
        </div>
        <p role="alert" ?hidden=${!hasFailed}>${t("new.failed")}</p>
        <div class="actions">
          ${button(t("new.changelog"), openChangelog, { look: "quiet" })} ${button(t("new.later"), close, { id: "whats-new-later" })}
          ${button(t(requested ? "new.updating" : "new.update"), update, { look: "primary", busy: requested !== null })}
        </div>`,
      dialog,
    );
  }

  function open(announced: AnnouncedUpdate): void {
    shown = announced;
    hasFailed = false;
    // The update counts as seen once it is shown, whatever the user answers, so "later" doesn't
    // bring the dialog back for the same identity.
    writeSeenUpdates(seen.add(announced.identity));
    // Runs up to its first await at once, so the content, with the button that is focused below,
    // is drawn before the dialog is shown.
    void loadNotes(announced);
    document.body.append(dialog);
    dialog.showModal();
    showsNow(announced);
    // It opens unasked: a key that was meant for something else must not restart the application.
    dialog.querySelector<HTMLElement>("#whats-new-later")?.focus();
  }

  function close(): void {
    loads.invalidate();
    shown = null;
    showsNow(null);
    dialog.close();
  }

  function openChangelog(): void {
    close();
    options.openDocumentation("changelog");
  }

  async function loadNotes(announced: AnnouncedUpdate): Promise<void> {
    const isLatest = loads.begin();
    notes = "loading";
    render();
    // A failed load becomes null, which `notesOf` turns into "unavailable".
    const changelog = await options.loadPage("changelog").catch(() => null);
    if (!isLatest()) return;
    notes = notesOf(changelog, announced);
    render();
  }

  async function update(): Promise<void> {
    // One request at a time, even if the dialog has meanwhile moved on to another update.
    if (requested || !shown) return;
    requested = shown.identity;
    hasFailed = false;
    render();
    // A failure has to be reported while `requested` is still set, because `reportUpdateError`
    // compares it with the update on show.
    await options.requestUpdate().catch(reportUpdateError);
    requested = null;
    render();
  }

  function reportUpdateError(): boolean {
    // With nothing shown and nothing requested, undefined still differs from null, so the caller
    // learns that the failure isn't on show here.
    if (shown?.identity !== requested) return false;
    hasFailed = true;
    render();
    return true;
  }

  return {
    reportUpdateError,
    onSnapshot(snapshot) {
      const identity = updateIdentity(snapshot);
      if (shown && shown.identity !== identity) close();
      whenTypingPauses(() => {
        // Checked only when the pause has come, so an update that was announced during the wait
        // isn't opened a second time.
        if (identity && snapshot.phase === "downloaded" && !seen.has(identity))
          open({ identity, version: snapshot.availableVersion ?? "", feedNotes: snapshot.releaseNotes });
      });
    },
  };
}

/** What is typed into an editor in a frame isn't heard here, and whoever signs in is about to type. */
function mayBeTyping(): boolean {
  const isSigningIn = document.body.classList.contains("velmora-login-active");
  return isSigningIn || document.activeElement instanceof HTMLIFrameElement;
}

function notesOf(changelog: DocumentationPageResult | null, { version, feedNotes }: AnnouncedUpdate): Notes {
  if (changelog?.status !== "ready" || changelog.page !== "changelog" || !changelog.html) return "unavailable";
  const found = extractUpdateReleaseNotes(changelog.html, version);
  // `childNodes` is live and drawing moves the nodes into the dialog, hence the copy into an
  // array.
  if (found) return { title: found.title, nodes: [...found.notes.childNodes] };
  // The changelog that ships with the application knows no later version.
  const lines = feedNotes?.split("\n").filter((line) => line.trim()) ?? [];
  // Each line that isn't blank becomes a paragraph: "A\n\nB" gives two. Set as `textContent`, any
  // markup in the feed shows as plain characters.
  const nodes = lines.map((textContent) => Object.assign(document.createElement("p"), { textContent }));
  return nodes.length > 0 ? { nodes } : "unpublished";
}
