/*
 * Opens a modal dialog, searches through the function the caller passes in, and settles one
 * promise with the chosen prompt or null. The state lives in local variables of the open call;
 * handlers change them and then `draw` renders the whole dialog from them. A search always asks
 * for the list from its start, with a limit that grows, and its answer replaces the earlier one.
 * Both ways out, a choice and a cancel, go through `finish`, while the close listener covers a
 * dialog closed by other means.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { PromptLibraryCase } from "../../../../shared/media/library.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { safeCasePreview } from "../../prompt-studio/library/case-addresses.ts";
import { loadPromptLibraryCasePrompt } from "../../prompt-studio/library/source/full-prompt.ts";
import type { DramaInspirationTarget } from "../studio/screens.ts";
import "../look/look.css";

const t = defineTexts({
  title: { "zh-CN": "选择灵感 · 用于{label}", "en-US": "Choose an idea for {label}" },
  label: { "zh-CN": "选择灵感", "en-US": "Choose an idea" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  hint: { "zh-CN": "搜索画面、风格或运镜", "en-US": "Search for a picture, style or camera move" },
  search: { "zh-CN": "搜索灵感", "en-US": "Search ideas" },
  loading: { "zh-CN": "正在加载灵感…", "en-US": "Loading ideas…" },
  choose: {
    "zh-CN": "选择后替换当前描述，可继续修改。",
    "en-US": "Your choice replaces the description. You can edit it afterwards.",
  },
  noMatch: {
    "zh-CN": "没有匹配的灵感，试试其他关键词。",
    "en-US": "No idea matches. Try other words.",
  },
  failed: { "zh-CN": "灵感库读取失败，请重试。", "en-US": "The ideas couldn't be read. Try again." },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  more: { "zh-CN": "查看更多", "en-US": "Show more" },
  reading: { "zh-CN": "正在读取描述…", "en-US": "Reading the description…" },
  unreadable: {
    "zh-CN": "灵感读取失败，请重试。",
    "en-US": "This idea couldn't be read. Try again.",
  },
});

/**
 * Both the first limit and the step by which it grows: 24, 48, 72.
 */
const PAGE_SIZE = 24;

export interface InspirationSearch extends Pick<DramaInspirationTarget, "category"> {
  query: string;
  /** How many cases are shown. */
  limit: number;
}

/**
 * The button for more is shown while `total` is greater than the number of `cases`.
 */
export interface InspirationPage {
  cases: PromptLibraryCase[];
  /** Of all matches. */
  total: number;
}

/** Lets the user choose a case of the prompt library. Resolves to its full prompt; to null if the user cancels. */
export function openDramaInspirationPicker(
  { category, label }: DramaInspirationTarget,
  load: (search: InspirationSearch) => Promise<InspirationPage>,
): Promise<string | null> {
  // Only the first resolve of a promise counts, so the several places that settle it need no check
  // of their own.
  const answer = Promise.withResolvers<string | null>();
  const searches = createLatestOnlyGuard();
  const dialog = createModal("dialog drama-inspiration", () => finish(null));
  let query = "";
  let limit = PAGE_SIZE;
  let found: InspirationPage = { cases: [], total: 0 };
  let status = t("loading");
  let hasFailed = false;
  /** The slug of the case whose prompt is being read. */
  let reading: string | undefined;

  // Settles the answer before closing, so that the null from the close listener comes too late to
  // replace a prompt.
  function finish(prompt: string | null): void {
    answer.resolve(prompt);
    dialog.close();
  }

  /** What was found before stays on screen meanwhile. */
  async function search(): Promise<void> {
    // Taken before the wait and asked after it, on success and on failure alike: an older search
    // must change neither the list nor the status once a newer one has begun.
    const isNewest = searches.begin();
    hasFailed = false;
    try {
      // Spaces around the words are left out of the search but stay in the input.
      const page = await load({ category, query: query.trim(), limit });
      if (!isNewest()) return;
      found = page;
      status = t(page.total > 0 ? "choose" : "noMatch");
    } catch (error) {
      if (!isNewest()) return;
      console.warn("The prompt library could not be searched.", error);
      hasFailed = true;
      status = t("failed");
    }
    draw();
  }

  function changeQuery(event: Event): void {
    query = (event.target as HTMLInputElement).value;
    // New words start again at 24 cases and at the top of the list, even if the user had asked for
    // more before.
    limit = PAGE_SIZE;
    dialog.querySelector(".drama-inspiration-list")!.scrollTop = 0;
    void search();
  }

  function showMore(): void {
    // With 24 cases shown, the next search asks for 48, the first 24 included. Rows are keyed by
    // slug, so those already there keep their elements.
    limit += PAGE_SIZE;
    void search();
  }

  async function choose(item: PromptLibraryCase): Promise<void> {
    // One prompt is read at a time; a click on another case meanwhile does nothing.
    if (reading !== undefined) return;
    reading = item.slug;
    status = t("reading");
    draw();
    try {
      // After a success the dialog is closed, so the `draw` below returns at once. After a failure
      // it is still open, and the same `draw` shows the message and enables the button again.
      finish((await loadPromptLibraryCasePrompt(item)).promptFull);
    } catch (error) {
      console.warn("The prompt of a case could not be read.", error);
      status = t("unreadable");
    }
    reading = undefined;
    draw();
  }

  function choice(item: PromptLibraryCase): TemplateResult {
    const { slug, title, summary } = item;
    // Without a poster, the medium itself serves as the picture only in the image category, since
    // an `img` can't be counted on to show a film.
    const picture = safeCasePreview(item.posterUrl ?? (category === "image" ? item.mediaUrl : null));
    return html`<button
      type="button"
      class="drama-inspiration-choice"
      data-inspiration-choice=${slug}
      aria-busy=${slug === reading}
      ?disabled=${slug === reading}
      @click=${() => choose(item)}
    >
      ${picture ? html`<img src=${picture} alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer" />` : nothing}
      <b>${title}</b>
      <span>${summary}</span>
    </button>`;
  }

  function draw(): void {
    // A prompt may arrive after the user has cancelled; nothing is rendered into a closed dialog.
    if (!dialog.open) return;
    render(
      html`<header>
          <h2>${t("title", { label })}</h2>
          <button type="button" class="button" data-inspiration-cancel @click=${() => finish(null)}>
            ${t("cancel")}
          </button>
        </header>
        <input type="search" class="input" placeholder=${t("hint")} aria-label=${t("search")} @input=${changeQuery} />
        <p role="status">
          ${status} ${hasFailed ? html`<button type="button" class="button small" @click=${search}>${t("retry")}</button>` : nothing}
        </p>
        <div class="drama-inspiration-list">
          ${repeat(found.cases, ({ slug }) => slug, choice)}
          ${
            found.total > found.cases.length
              ? html`<button type="button" class="button" @click=${showMore}>${t("more")}</button>`
              : nothing
          }
        </div>`,
      dialog,
    );
  }

  dialog.dataset.dramaInspiration = "";
  dialog.ariaLabel = t("label");
  // Also when something else closes the dialog.
  dialog.addEventListener("close", () => {
    // Makes an answer still on its way count as outdated, so it is dropped.
    searches.invalidate();
    answer.resolve(null);
  });
  // The order matters: `draw` does nothing until the dialog is open, and the input to focus exists
  // only once it has been drawn.
  showModalOnce(dialog);
  draw();
  dialog.querySelector("input")!.focus();
  void search();
  return answer.promise;
}
