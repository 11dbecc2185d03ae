/*
 * Builds the markup of the mention panel from what it is given: a title and the typed word above a
 * list of entries, or a status line when there are none. It holds no state and draws nothing
 * itself; the caller renders the result, and a click hands the entry back through choose.
 */
import { html, type TemplateResult } from "lit-html";
import { defineTexts } from "../../texts/texts.ts";
import type { MentionContext } from "./mention-context.ts";
import type { MentionEntry } from "./mention-entries.ts";

const t = defineTexts({
  suggestions: { "zh-CN": "引用建议", "en-US": "Mention suggestions" },
  mentionPanelTitle: { "zh-CN": "引用文件", "en-US": "References" },
  slashTitle: { "zh-CN": "使用命令或技能", "en-US": "Use command or skill" },
  mentionSearching: { "zh-CN": "正在查找…", "en-US": "Searching…" },
  mentionNoResults: { "zh-CN": "没有匹配的结果", "en-US": "Nothing matches" },
  file: { "zh-CN": "文件", "en-US": "File" },
  directory: { "zh-CN": "目录", "en-US": "Folder" },
  command: { "zh-CN": "命令", "en-US": "Command" },
  skill: { "zh-CN": "技能", "en-US": "Skill" },
  workspace: { "zh-CN": "工作区技能", "en-US": "Workspace skill" },
  personal: { "zh-CN": "个人技能", "en-US": "Personal skill" },
});

const icons = { file: "ti-file", directory: "ti-folder", command: "ti-terminal-2", skill: "ti-package" };

/**
 * The caller sets the same id as the composer's aria-activedescendant, so both must be made here
 * from the same index.
 */
export const mentionOptionId = (index: number): string => `composer-mention-option-${index}`;

export function mentionPanel(
  { trigger, query }: MentionContext,
  entries: readonly MentionEntry[],
  selection: number,
  isSearching: boolean,
  choose: (entry: MentionEntry) => void,
): TemplateResult {
  // The index is the place in the whole list, and the selected option is the one whose index
  // equals selection. A skill of the workspace or the user is labelled by its scope; a system
  // skill, like an entry without scope, shows its kind.
  const option = (entry: MentionEntry, index: number) => {
    const { label, detail, path, kind, scope } = entry;
    return html`<button
      type="button"
      role="option"
      tabindex="-1"
      id=${mentionOptionId(index)}
      class="list-row mention-option kind-${kind}"
      aria-selected=${index === selection}
      data-mention-path=${path}
      @click=${() => choose(entry)}
    >
      <i class="ti ${icons[kind]}" aria-hidden="true"></i>
      <span class="mention-label">${label}</span>
      ${kind === "command" ? html`<code>${path}</code>` : null}
      <span class="mention-detail">${detail}</span>
      <small>${t(scope === undefined || scope === "system" ? kind : scope)}</small>
    </button>`;
  };
  // Entries found so far show even while the search runs, so the searching text appears only above
  // an empty list.
  return html`<header>
      <span id="composer-mention-title">${t(trigger === "/" ? "slashTitle" : "mentionPanelTitle")}</span>
      <code id="composer-mention-query">${trigger}${query}</code>
    </header>
    <div id="composer-mention-list" role="listbox" aria-label=${t("suggestions")}>
      ${entries.length > 0 ? entries.map(option) : html`<p role="status">${t(isSearching ? "mentionSearching" : "mentionNoResults")}</p>`}
    </div>`;
}
