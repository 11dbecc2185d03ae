/*
 * Shows tags as a labelled list, or lit-html's `nothing` when there are none, so that no empty
 * list with a label is left in the page.
 */
import { nothing } from "lit-html";
import { tagList } from "../../controls/content/badges.ts";
import { t } from "./texts.ts";

export const tagChips = (tags: readonly string[]) => (tags.length === 0 ? nothing : tagList(tags, t("tags")));
