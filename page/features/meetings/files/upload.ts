/*
 * Draws the upload card and takes files from a drop or the file picker into the library. Both ways
 * lead to one import loop, which sends the files to the host one at a time and shows the running
 * or refused one through assistant.upload. Once the loop is done, the list is read again and the
 * imported meetings are offered for transcription in order. That order matters, because a meeting
 * must be in the list before its transcription can start.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { AUDIO_MIME_TYPES, MAX_AUDIO_BYTES } from "../../../../shared/meetings/audio-formats.ts";
import type { InMeeting } from "../../../../shared/meetings/records.ts";
import { whenDialogMayOpen } from "../../../controls/floating/dialog-moment.ts";
import { icon } from "../../../controls/icon.ts";
import type { Assistant, Note } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { iconButton } from "../icon-button.ts";
import { noteLine } from "../note-line.ts";
import { t } from "./texts.ts";
import { runStreamingTranscription } from "./transcribe-file.ts";

/** The file that is being imported, or the last one that was refused. */
export interface Upload {
  name: string;
  note: Note;
}

const extensions = [...AUDIO_MIME_TYPES.keys()];

/**
 * Gives the reason for a refusal, or null. The picker filters by extension but a drop doesn't, so
 * the check is needed here too. A file of exactly MAX_AUDIO_BYTES passes, and only the name's
 * ending tells the format, in any letter case.
 */
function validateUploadFile({ name, size }: File): string | null {
  if (size <= 0) return t("emptyFile");
  if (size > MAX_AUDIO_BYTES) return t("tooLarge");
  return extensions.some((extension) => name.toLowerCase().endsWith(extension)) ? null : t("unsupported");
}

async function importFile({ page }: Assistant, file: File) {
  const refusal = validateUploadFile(file);
  // A refused file isn't read at all, which gives false; one that can't be read gives null. Both
  // end in the next line, where only the unreadable one lacks a refusal and gets the general
  // message.
  const buffer = !refusal && (await file.arrayBuffer().catch(() => null));
  if (!buffer) return { ok: false, error: refusal ?? t("importFailed") } as const;
  return answerOf(
    page.api.meetingLibraryImport({
      fileName: file.name,
      bytes: new Uint8Array(buffer),
      lastModified: file.lastModified,
    }),
  );
}

async function importUploadedFiles(assistant: Assistant, files: readonly File[]): Promise<void> {
  const { library } = assistant;
  const imported = [];
  const refusals = [];
  let refusedName = "";
  for (const file of files) {
    const { name } = file;
    show(assistant, { name, note: { text: t("importing", { name }), tone: "busy" } });
    const result = await importFile(assistant, file);
    if (result.ok) imported.push(result);
    else {
      // One bad file doesn't stop the others. With three files of which two are refused, the card
      // names the last refused one and its note has a line for each of the two.
      refusals.push(t("aboutFile", { name, text: result.error }));
      refusedName = name;
    }
  }
  // A refusal stays in view, also when the other files of the drop were imported.
  show(assistant, refusedName ? { name: refusedName, note: { text: refusals.join("\n"), tone: "error" } } : null);
  if (imported.length === 0) return;

  const names = imported.map(({ name }) => name).join(" · ");
  library.showLibraryNotice(
    { text: t("importedNotice", { names }) },
    imported.map(({ meetingDir }) => meetingDir),
  );
  // The library gets the same objects that transcribeInTurn works through. Renaming changes them
  // in place, so a meeting that is renamed while it waits is still found by its new folder.
  library.imported.push(...imported);
  await library.refreshLibraryList();
  await transcribeInTurn(assistant, imported);
}

/**
 * Handles the first meeting and passes the rest on through `next`. One that the user declines is
 * followed by the next all the same.
 */
async function transcribeInTurn(assistant: Assistant, [first, ...others]: (InMeeting & { name: string })[]) {
  if (!first) return;
  const { library } = assistant;
  const next = () => transcribeInTurn(assistant, others);
  if (library.find(first.meetingDir)) {
    // An import can take long, and the user may be renaming another meeting.
    await whenDialogMayOpen();
    // Or have deleted this one.
    const entry = library.find(first.meetingDir);
    // When the setup comes first, `next` runs after that transcription. Going on here as well
    // would handle the remaining meetings twice.
    if (entry && (await runStreamingTranscription(assistant, entry, "imported", next)) === "gated") return;
  } else library.showLibraryNotice({ text: t("cannotStart", { name: first.name }), tone: "error" });
  await next();
}

function show(assistant: Assistant, upload: Upload | null): void {
  assistant.upload = upload;
  assistant.draw();
}

export function uploadCard(assistant: Assistant): TemplateResult {
  const { upload } = assistant;
  function drag(event: DragEvent): void {
    // Elsewhere in the window a dropped file becomes an attachment.
    event.preventDefault();
    event.stopPropagation();
    // One handler serves three events: dragover sets the mark, while dragleave and drop take it
    // away.
    (event.currentTarget as HTMLElement).toggleAttribute("data-dragging", event.type === "dragover");
    if (event.type === "drop") void importUploadedFiles(assistant, [...(event.dataTransfer?.files ?? [])]);
  }
  function chosen({ target }: Event): void {
    const input = target as HTMLInputElement;
    void importUploadedFiles(assistant, [...(input.files ?? [])]);
    // Emptying the field lets the same file be chosen again, which would otherwise fire no change
    // event. The files were copied into an array first, because this also empties the input's
    // list.
    input.value = "";
  }
  return html`<section class="meeting-upload">
    <h3>${t("upload")}</h3>
    <label class="meeting-drop" @dragover=${drag} @dragleave=${drag} @drop=${drag}>
      <input type="file" class="unseen" multiple accept=${extensions.join(",")} @change=${chosen} />
      <span>${icon("upload")} ${t("drop")}</span>
      <small>${t("formats")}</small>
    </label>
    ${upload ? html`<div class="meeting-file">${icon("file-music")}<span>${upload.name}</span>${iconButton("x", t("removeFile"), () => show(assistant, null))}</div>` : nothing}
    ${noteLine(upload?.note)}
  </section>`;
}
