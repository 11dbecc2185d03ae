/*
 * Derives the evidence summary and the project's texts once, then compares them in three ways:
 * labels that should occur, terms that must not, and the structural checks. What each way finds
 * becomes a sentence of its own behind a fixed phrase, and the sentences are joined into one text.
 */
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import {
  type EvidenceSummary,
  evidenceLabelsFromUnknown,
  meaningfulEvidenceTokens,
  summaryOfProject,
} from "./evidence-summary.ts";
import { FORBIDDEN_TERMS, MISSING_GROUPS, STRUCTURAL_FAILURES } from "./failures.ts";
import { appSourceOf, dataTextOf, styleTextOf, websiteClonerGeneratedRenderCodeText } from "./project-texts.ts";
import { listFailure, structuralFailures } from "./structural-checks.ts";

/** Compares a collected project with the evidence. Returns null, or one text that may also hold mere warnings. */
export function validateWebsiteClonerFidelity(files: readonly GeneratedFile[], evidencePrompt: string): string | null {
  const summary = summaryOfProject(files, evidencePrompt);
  const renderCode = websiteClonerGeneratedRenderCodeText(files);
  const dataText = dataTextOf(files);
  const code = `${renderCode}\n${dataText}`;
  const missing = groupsMissingFrom(code, summary);
  // Once the render code mentions sitedata, labels held in the data can reach the page through it,
  // so this stricter look is skipped. Otherwise it reports groups that occur in the data alone;
  // those already in `missing` are left out so that they aren't named twice.
  const unseen = /\bsitedata\b/.test(renderCode)
    ? []
    : groupsMissingFrom(renderCode, summary).filter((group) => !missing.includes(group));
  // Unlike \b, the lookarounds also work for a term that begins or ends with a sign, and they keep
  // "tea" from matching inside "steam".
  const invented = evidenceLabelsFromUnknown(summary?.forbiddenHallucinationTerms).filter((term) =>
    new RegExp(`(?<![a-z\\d])${RegExp.escape(term)}(?![a-z\\d])`, "i").test(code),
  );
  const structural = [
    listFailure("visible Next page missing target evidence groups", unseen) || [],
    structuralFailures({
      files,
      summary,
      renderCode,
      dataText,
      appSource: appSourceOf(files),
      styleText: styleTextOf(files),
    }),
  ].flat();

  const parts = [
    listFailure(MISSING_GROUPS, missing),
    listFailure(FORBIDDEN_TERMS, invented),
    structural.length > 0 && `${STRUCTURAL_FAILURES} ${structural.join("; ")}`,
  ];
  return parts.filter(Boolean).join(". ") || null;
}

const groups = { navigation: "navLabels", "calls to action": "ctaLabels", headings: "headings" };

/** A group is missing when not one of its labels, nor a word of one, occurs. */
function groupsMissingFrom(lowerCaseText: string, summary: EvidenceSummary): string[] {
  return Object.entries(groups).flatMap(([group, member]) => {
    const labels = evidenceLabelsFromUnknown(summary?.[member]);
    const occurs = [...labels, ...meaningfulEvidenceTokens(labels)].some((text) =>
      lowerCaseText.includes(text.toLowerCase()),
    );
    // A group without labels has nothing to prove, so it never counts as missing.
    return labels.length === 0 || occurs ? [] : `${group} (${labels.slice(0, 4).join(" | ")})`;
  });
}
