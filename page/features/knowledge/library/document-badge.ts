/*
 * Gives a document's badge its tone by status: accent for promotable, warning for needs-review,
 * and none for promoted, where the lookup yields undefined.
 */
import type { TemplateResult } from "lit-html";
import { type BadgeTone, statusBadge } from "../../../controls/content/badges.ts";
import type { LlmWikiLibraryDocument } from "./library-documents.ts";

type Status = LlmWikiLibraryDocument["status"];

const tones: Partial<Record<Status, BadgeTone>> = { promotable: "accent", "needs-review": "warning" };

export const documentBadge = (text: string, status: Status): TemplateResult => statusBadge(text, tones[status]);
