// The rows of the add menu's two lists.
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { expertPortrait } from "../../capabilities/drawings/expert-portrait.ts";
import { icon } from "../../controls/icon.ts";
import { t } from "./texts.ts";

export type CapabilityTab = "experts" | "skills";

/**
 * Only name, profession, category, summary and tags are searched, and canStart decides whether the
 * row can be clicked.
 */
export interface MenuExpert {
  id: string;
  name: string;
  profession: string;
  category: string;
  summary: string;
  tags: readonly string[];
  starterPrompts: readonly string[];
  canStart: boolean;
}

export type MenuSkill = Pick<SkillRegistryEntry, "id" | "name" | "summary" | "tags" | "status" | "useInConversation">;

/**
 * Only the texts are lowercased, so the query must arrive in lower case: "data" finds "Data
 * Analyst", "Data" finds nothing. An empty query matches every entry.
 */
const contains = (texts: readonly string[], query: string) => texts.join(" ").toLowerCase().includes(query);

/** Without `choose` the rows are disabled. */
export function expertRows(
  experts: readonly MenuExpert[],
  query: string,
  recentIds: readonly string[],
  choose?: (id: string) => void,
) {
  const found = experts.filter((one) =>
    contains([one.name, one.profession, one.category, one.summary, ...one.tags], query),
  );
  // With recentIds ["b", "a"], b ranks 0, a ranks 1 and every other expert 2, which puts the
  // others behind the recent ones.
  const rank = ({ id }: MenuExpert) => (recentIds.includes(id) ? recentIds.indexOf(id) : recentIds.length);
  // The sort works on the array that filter made, so the caller's list keeps its order. It is
  // stable: experts of equal rank stay as they were given. A search leaves the given order alone.
  if (query === "") found.sort((left, right) => rank(left) - rank(right));
  return rows("experts", found, query, ({ id, name, profession, canStart }) => {
    const disabled = !choose || !canStart;
    return html`<button
      type="button"
      role="menuitem"
      class="composer-expert-row"
      data-composer-expert=${id}
      title=${disabled ? t("unavailable") : nothing}
      ?disabled=${disabled}
      @click=${() => choose?.(id)}
    >
      ${expertPortrait(id)}
      <span><strong>${profession || name}</strong><small>${name}</small></span>
    </button>`;
  });
}

export function skillRows(skills: readonly MenuSkill[], query: string, choose?: (id: string) => void) {
  // A skill that isConversationSkill turns down stays hidden even when the query names it exactly.
  const found = skills.filter(
    (one) => isConversationSkill(one) && contains([one.name, one.summary, ...one.tags], query),
  );
  return rows(
    "skills",
    found,
    query,
    ({ id, name }) =>
      html`<button type="button" role="menuitem" data-composer-skill=${id} ?disabled=${!choose} @click=${() => choose?.(id)}>
        ${icon("sparkles")}<span>${name}</span>
      </button>`,
  );
}

function rows<Entry extends { id: string }>(
  tab: CapabilityTab,
  entries: readonly Entry[],
  query: string,
  row: (entry: Entry) => TemplateResult,
) {
  // Rows are keyed by id, so a button stays with its entry while the query narrows the list. Ids
  // must therefore be unique within it.
  if (entries.length > 0) return repeat(entries, ({ id }) => id, row);
  return html`<p class="composer-capability-empty" role="status">${t(query ? `${tab}.noMatch` : `${tab}.none`)}</p>`;
}
