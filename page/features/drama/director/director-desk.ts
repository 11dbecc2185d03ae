/*
 * Lays a dialog over the studio, loads the local director desk in its frame, and carries the
 * desk's camera document and first frame to the callbacks of the caller. `start` runs a load,
 * which ends in `showDesk` when the desk reports ready, or in `fail`, from where the user can
 * start another. The state lives in the variables of one call, and `draw` renders all of it anew
 * after each change. Every way out passes through `dispose`, after which late answers change
 * nothing.
 */
import { html, nothing, render } from "lit-html";
import { isRecord } from "../../../../shared/rules.ts";
import { holdFocus, wrapTabKey } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { dramaAction } from "../look/action.ts";
import { dramaHead } from "../look/screen.ts";
import type { DramaDirectorOptions } from "../studio/screens.ts";
import { openDeskLine } from "./desk-messages.ts";
import { t } from "./texts.ts";
import "./director-desk.css";

/**
 * Covers the whole load, from asking for the address to the desk's ready message.
 */
const LOAD_TIME_MS = 30_000;
/**
 * Compared with `URL.hostname`, which keeps the brackets of an IPv6 address.
 */
const LOOPBACK_HOSTS = ["127.0.0.1", "localhost", "[::1]"];

interface Note {
  text: string;
  state: "loading" | "ready" | "success" | "error";
}

/** Shows the director desk for one shot, over the studio. The returned function removes it without calling `onClose`. */
export function openDramaDirector(options: DramaDirectorOptions): () => void {
  const { container, projectId, shotId, shotLabel = shotId } = options;
  const overlay = Object.assign(document.createElement("section"), {
    className: "drama-overlay drama-director-overlay",
  });
  const frame = Object.assign(document.createElement("iframe"), {
    title: t("desk"),
    allow: "clipboard-write;fullscreen",
  });
  const line = openDeskLine(frame, { ready: showDesk, closed: close });
  const studio = container.querySelector<HTMLElement>(".drama-studio");
  // Read before the overlay takes the focus and makes the studio inert, so that `dispose` can put
  // both back as they were.
  const focused = document.activeElement;
  const wasInert = studio?.inert ?? false;

  let isDisposed = false;
  /** Rises with every load, so that a late answer of an earlier one is dropped. */
  let load = 0;
  let loadTimer: ReturnType<typeof setTimeout> | undefined;
  let isReady = false;
  let failure: string | undefined;
  let note: Note = { text: "", state: "loading" };
  let saveLabel = t("save");
  let isSaving = false;
  let isCapturing = false;

  async function start(): Promise<void> {
    // Each load keeps its own number. With loads 1 and 2 started, an address that arrives for load
    // 1 finds `load` at 2 and is dropped.
    const current = ++load;
    // Also forgets the origin, so that no message counts until `expect` names the new one.
    const nonce = line.beginLoad();
    isReady = false;
    failure = undefined;
    frame.src = "about:blank";
    note = { text: t("openingNote"), state: "loading" };
    draw();
    clearTimeout(loadTimer);
    loadTimer = setTimeout(() => {
      // Makes the pending `ensure` outdated, so that its late address can't load a desk behind the
      // failure message. Hanging up does the same for a late ready message.
      load++;
      line.hangUp();
      fail(t("timeout"));
    }, LOAD_TIME_MS);
    try {
      if (!options.ensure) throw new Error(t("noService"));
      const { url } = await options.ensure();
      if (current !== load) return;
      const address = deskAddress(url);
      // From here on the desk can be heard. The origin comes from the checked address, and the
      // line also posts its requests to it.
      line.expect(address.origin);
      const { theme = "dark" } = document.documentElement.dataset;
      // The desk needs the nonce and this page's origin to send messages that the line accepts.
      // For project "film" and shot "shot-1" the instance is "film-shot-1".
      const asked = { instanceId: `${projectId}-${shotId}`, theme, nonce, parentOrigin: location.origin };
      for (const [name, value] of Object.entries(asked)) address.searchParams.set(name, value);
      frame.src = address.href;
    } catch (error) {
      // After a timeout or a disposal the number has moved on, so this error doesn't replace the
      // reason already shown.
      if (current !== load) return;
      clearTimeout(loadTimer);
      fail(dramaAuthoringErrorMessage(error));
    }
  }

  function fail(reason: string): void {
    isReady = false;
    failure = reason;
    note = { text: t("failedNote"), state: "error" };
    draw();
  }

  function showDesk(): void {
    // Without this the time limit would still strike and turn a working desk into a failed one.
    clearTimeout(loadTimer);
    isReady = true;
    note = { text: t("ready"), state: "ready" };
    draw();
  }

  // Fetches the document from the desk, then hands it to the caller. An error of either step ends
  // in the note, and the button offers another try. Saving and capturing have separate flags, so
  // one can run during the other; they share the note, where the later text stays.
  async function save(): Promise<void> {
    isSaving = true;
    note = { text: t("savingNote"), state: "loading" };
    draw();
    try {
      const document = await line.request("project.get");
      // The answer can arrive just before the desk is closed. The shot then stays as it is.
      if (isDisposed) return;
      await options.save(document);
      note = { text: t("savedNote"), state: "success" };
      saveLabel = t("saved");
    } catch (error) {
      note = { text: dramaAuthoringErrorMessage(error), state: "error" };
      saveLabel = t("saveAgain");
    }
    isSaving = false;
    draw();
    returnFocus("[data-director-save]");
  }

  async function capture(): Promise<void> {
    isCapturing = true;
    draw();
    try {
      if (!options.capture) throw new Error(t("noCapture"));
      const frameOptions = { position: "first", quality: "720p", fileName: "first-frame.png" };
      const answer = await line.request("export.frame", frameOptions);
      if (isDisposed) return;
      // An answer that isn't a record is handed on as an empty text.
      await options.capture(isRecord(answer) ? String(answer.dataUrl) : "");
      note = { text: t("captured"), state: "success" };
    } catch (error) {
      note = { text: dramaAuthoringErrorMessage(error), state: "error" };
    }
    isCapturing = false;
    draw();
    returnFocus("[data-director-capture]");
  }

  /** While a button was disabled, the overlay held the focus for it. */
  function returnFocus(button: string): void {
    // Runs after `draw`, as a button that is still disabled can't take the focus. If the user has
    // moved on to another element, the focus stays there.
    if (document.activeElement === overlay) overlay.querySelector<HTMLElement>(button)?.focus();
  }

  function close(): void {
    // Cleans up first, so that `onClose` finds the overlay gone and the studio usable again.
    dispose();
    options.onClose?.();
  }

  function dispose(): void {
    // Callers may dispose again after the user has closed the desk. A second run would take the
    // focus away from wherever it is by then.
    if (isDisposed) return;
    isDisposed = true;
    // Outdates a running `start`, whose address or error may still arrive.
    load++;
    clearTimeout(loadTimer);
    // Rejects the requests still waiting, so that `save` and `capture` come to an end. Their
    // `draw` does nothing by then.
    line.dispose();
    frame.src = "about:blank";
    overlay.remove();
    if (studio) studio.inert = wasInert;
    if (focused instanceof HTMLElement) focused.focus();
  }

  function draw(): void {
    if (isDisposed) return;
    // Not out of the layout: the desk measures its place while it loads.
    frame.classList.toggle("is-loading", !isReady);
    frame.inert = !isReady;
    // The same `frame` element goes into each render and lit-html leaves it in place. An iframe
    // that is taken out and put back loads anew, and unsaved work in the desk would be lost.
    render(
      html`<header class="drama-head">
          ${dramaHead({
            back: { label: t("back"), marks: { "data-director-close": "" }, run: close },
            title: `${t("name")} · ${shotLabel}`,
            detail: html`<span role="status" data-director-feedback data-state=${note.state}>${note.text}</span>`,
            tools: html`${dramaAction({
              label: t("capture"),
              icon: "camera",
              busy: isCapturing,
              disabled: !isReady || isCapturing || !options.capture,
              marks: { "data-director-capture": "" },
              run: capture,
            })}
            ${dramaAction({
              label: isSaving ? t("saving") : saveLabel,
              icon: "device-floppy",
              kind: "primary",
              busy: isSaving,
              disabled: !isReady || isSaving,
              marks: { "data-director-save": "" },
              run: save,
            })}`,
          })}
        </header>
        <div class="drama-director-stage">
          ${frame}
          ${isReady ? nothing : loading()}
        </div>`,
      overlay,
    );
  }

  // Has to be initialised before `start` is called below, whose first `draw` already uses it.
  const loading = () =>
    html`<div class="drama-director-loading" data-director-loading role="status">
      ${failure === undefined ? html`<span class="drama-director-camera">${icon("video")}</span><progress class="progress"></progress>` : html`<span class="drama-director-camera">${icon("video-off")}</span>`}
      <h3>${t(failure === undefined ? "opening" : "failed")}</h3>
      <p>${failure ?? t("openingDetail")}</p>
      ${
        failure === undefined
          ? nothing
          : dramaAction({
              label: t("retry"),
              icon: "refresh",
              kind: "primary",
              large: true,
              marks: { "data-director-retry": "" },
              run: () => void start(),
            })
      }
    </div>`;

  overlay.role = "dialog";
  overlay.ariaModal = "true";
  overlay.ariaLabel = t("name");
  overlay.tabIndex = -1;
  holdFocus(overlay, () => !isDisposed);
  overlay.addEventListener("keydown", wrapTabKey);
  overlay.addEventListener("keydown", (event) => {
    // An Escape that ends the composing of a character, as in Chinese input, must not close the
    // desk. Keys pressed inside the frame don't arrive here at all; the desk reports its closing
    // by message.
    if (event.key !== "Escape" || event.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    close();
  });
  if (studio) studio.inert = true;
  container.append(overlay);
  // Draws before its first `await`, so the back button exists when the next line focuses it.
  void start();
  overlay.querySelector<HTMLElement>("[data-director-close]")?.focus();
  return dispose;
}

/** The desk runs on this machine. Anything else is refused. */
function deskAddress(text: string): URL {
  const address = URL.parse(text);
  // A text that can't be parsed gives null, whose missing protocol fails the same comparison. The
  // error reaches the user through the `catch` in `start`.
  if (address?.protocol !== "http:" || !LOOPBACK_HOSTS.includes(address.hostname)) throw new Error(t("badAddress"));
  return address;
}
