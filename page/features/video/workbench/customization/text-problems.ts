// What keeps a clip from being generated, in words.
import { containsAbsolutePath, containsExternalResource } from "../../../../../shared/video/outside-references.ts";
import type { ClipCustomizationDraft } from "../../clip/draft.ts";
import { t } from "./texts.ts";

const worded = ["missing_required", "text_too_long", "too_few_items", "too_many_items", "invalid_number"] as const;

/** A render refuses addresses and paths among its texts, and by then the user's one render would be used up. */
export function refusedText(text: string): string | undefined {
  if (containsExternalResource(text.trim())) return t("noAddress");
  return containsAbsolutePath(text.trim()) ? t("noPath") : undefined;
}

export function contentProblem({ validation, fields }: ClipCustomizationDraft): string | undefined {
  if (validation.state === "valid") return textsOf(fields).map(refusedText).find(Boolean);
  return t(worded.find((code) => validation.issueCodes.includes(code)) ?? "invalidContent");
}

function textsOf(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value ? Object.values(value).flatMap(textsOf) : [];
}
