/*
 * Draws the upload tab for R2 buckets: the upper section gathers the bucket, the files and the
 * options, the lower one follows the run and lists its results. Everything is read from the bench
 * at each render, and the buttons start the runs of bucket-upload.ts. The bucket's name links the
 * controls: the list, the tick for public access and the hint about what is missing all go by the
 * same trimmed name.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { live } from "lit-html/directives/live.js";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { type R2UploadedObject, type R2UploadResponse, uploadStages } from "../../../../shared/publishing/runs.ts";
import { selectControl } from "../../../controls/choice.ts";
import { byPlace, growingRows } from "../../../controls/content/growing-rows.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { bucketNameOf, publicAccessOf, runListR2Buckets, runPickR2Uploads, runUploadR2 } from "./bucket-upload.ts";
import {
  button,
  copyButton,
  disclosure,
  externalLink,
  heading,
  noticeLine,
  practiceNote,
  textField,
  withheldNote,
} from "./parts.ts";
import { runBadge, runProgress } from "./run-progress.ts";
import { type TextKey, t } from "./texts.ts";
import type { Workbench } from "./workbench.ts";

export function bucketTab(bench: Workbench): TemplateResult {
  const { uploadPaths, uploaded, isUploading, busy } = bench;
  const missing = whatIsMissing(bench);
  const pick = (mode: "files" | "folder", label: TextKey) =>
    button({ id: `r2-pick-${mode}-btn`, label, disabled: isUploading, run: () => runPickR2Uploads(bench, mode) });
  // Known only at the end: while an upload runs this is false, even if no public address will come
  // of it.
  const isPrivate = bench.upload?.state === "done" && !uploaded?.devUrlBase;
  // The address stage stays listed during the run and is dropped once the upload has ended without
  // a public address, so that no step is left that was not taken.
  const stages = uploadStages.filter((stage) => stage !== "address" || !isPrivate);
  // The results sit in a guard on the response object and the language, so other renders, such as
  // those while the user types, don't rebuild a long list. A response changed in place would
  // therefore not be redrawn; it has to be replaced by a new object.
  return html`<section class="cloudflare-stack">
      ${heading("upload", "upload.line")}
      ${textField(bench, "bucket", { id: "r2-bucket-input", label: t("bucket"), placeholder: "bucket.placeholder" })}
      <div class="cloudflare-row">
        ${bucketList(bench)}
        ${button({ id: "r2-list-btn", label: "refresh", disabled: isUploading, busy: busy.has("list"), run: () => runListR2Buckets(bench) })}
      </div>
      <div class="cloudflare-row">
        ${pick("files", "pickFiles")} ${pick("folder", "pickFolder")}
      </div>
      <small id="cloudflare-r2-file-count">${uploadPaths.length > 0 ? t("fileCount", { count: uploadPaths.length }) : t("noFiles")}</small>
      ${withheldNote(bench.withheld)}
      ${publicBox(bench)}
      ${disclosure(t("advanced"), [
        textField(bench, "prefix", { id: "r2-prefix-input", label: t("prefix"), placeholder: "prefix.placeholder" }),
        tickBox("create", t("createBucket"), bench.createsBucket, (createsBucket) => bench.change({ createsBucket })),
      ])}
      ${button({
        id: "r2-upload-btn",
        label: "upload",
        isPrimary: bench.isAuthorized,
        // A large folder is listed long after it was chosen, and until then the earlier files are the ones that would go.
        disabled: missing !== null || busy.has("pick"),
        busy: isUploading,
        run: () => runUploadR2(bench),
      })}
      <small id="cloudflare-r2-upload-hint">${missing && !isUploading ? t(missing) : nothing}</small>
    </section>
    <section class="cloudflare-stack">
      ${heading("thisUpload", "thisUpload.line", runBadge(bench, "upload"))}
      ${runProgress(bench, "upload", stages, isPrivate ? "uploadLabel.private" : undefined)}
      <small>${t("folderLeavesOut")}</small>
      ${noticeLine("r2-status", bench.notices.upload)}
      <div id="cloudflare-r2-results" aria-live="polite">
        ${guard([uploaded, currentLanguage()], () => (uploaded ? results(bench, uploaded) : nothing))}
      </div>
    </section>`;
}

/**
 * Gives the text key of the hint, or null when the upload can start. No files and no name give
 * "needsBoth", a name alone "needsFiles", files alone "needsBucket". The same value disables the
 * upload button.
 */
function whatIsMissing(bench: Workbench): TextKey | null {
  if (bench.uploadPaths.length === 0) return bucketNameOf(bench) ? "needsFiles" : "needsBoth";
  return bucketNameOf(bench) ? null : "needsBucket";
}

function bucketList(bench: Workbench): TemplateResult {
  const { buckets } = bench;
  // Null means that the buckets haven't been read, an empty array that the account has none.
  const label = t(!buckets ? "buckets.unread" : buckets.length > 0 ? "buckets.choose" : "buckets.none");
  // A typed name that isn't in the list selects the first, empty option: with the buckets "a" and
  // "b" and "c" typed, the value is "". The typed name itself stays in its field.
  return selectControl({
    id: "cloudflare-r2-bucket-select",
    label: t("buckets"),
    value: buckets?.find((name) => name === bucketNameOf(bench)) ?? "",
    options: [{ value: "", label }, ...(buckets ?? []).map((name) => ({ value: name, label: name }))],
    // Choosing the empty first option changes nothing, so it can't erase a name that was typed.
    // The copy of `typed` keeps the other fields' input.
    choose: (bucket) => bucket && bench.change({ typed: { ...bench.typed, bucket } }),
  });
}

/** It is ticked from the start and opens a bucket to everybody, so it isn't folded away with the other options. */
function publicBox(bench: Workbench): TemplateResult {
  const label = html`${t("makePublic")}<small>${t("makePublic.line")}</small>`;
  // Anything but false counts as ticked, so the undecided "if-created" appears ticked too.
  return tickBox("devurl", label, publicAccessOf(bench) !== false, (isTicked) => {
    // The decision is kept under the bucket's name, and the box may show another state once the
    // name changes. The map is altered in place, without bench.change, so the render must be asked
    // for.
    bench.publicBuckets.set(bucketNameOf(bench), isTicked);
    bench.render();
  });
}

function tickBox(name: string, label: unknown, isTicked: boolean, choose: (isTicked: boolean) => void): TemplateResult {
  // The browser flips the box by itself on a click. `live` compares with the box's real state
  // rather than the last rendered value, so the box returns to the bench's state even if that
  // didn't change. The choice passed on is the opposite of what was rendered.
  return html`<label class="cloudflare-tick">
    <input type="checkbox" id="cloudflare-r2-${name}-checkbox" .checked=${live(isTicked)} @change=${() => choose(!isTicked)} />
    <span>${label}</span>
  </label>`;
}

function results(
  bench: Workbench,
  { successCount, failureCount, objects, devUrlBase }: R2UploadResponse,
): TemplateResult {
  // An object that was uploaded without a public address gets no text; its row shows the file name
  // alone.
  const outcome = ({ ok, error, publicUrl, key }: R2UploadedObject) => {
    if (!ok) return html`<span>${error ?? t("objectFailed")}</span>`;
    return publicUrl ? [externalLink(bench, publicUrl, `…/${key}`), copyButton(publicUrl, "copy")] : nothing;
  };
  const row = (object: R2UploadedObject) =>
    html`<li data-ok=${object.ok}><span>${displayNameForPath(object.localPath)}</span>${outcome(object)}</li>`;
  // Among thousands nobody would find the few that failed.
  const failedFirst = objects.toSorted((one, other) => Number(one.ok) - Number(other.ok));
  // The sort works on a copy and is stable: of three objects where only the second failed, that
  // one comes first and the others keep their order. The list turns aria-live off, so that within
  // the polite region around it a screen reader isn't made to read out every row.
  return html`<p><b>${t("uploadSummary", { successCount, failureCount })}</b></p>
    ${practiceNote(devUrlBase)}
    <ul aria-live="off">${growingRows(failedFirst, byPlace, row)}</ul>`;
}
