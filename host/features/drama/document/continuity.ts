/*
 * Checks a continuity report and its issues, and builds new objects from the members it has read.
 * Both levels refuse unknown and missing members, because their key lists come from the same
 * tables that hold the checks. A member added to a table therefore becomes required at once.
 */
import {
  DRAMA_ISSUE_CATEGORIES,
  DRAMA_ISSUE_SEVERITIES,
  type DramaContinuityIssue,
  type DramaContinuityReport,
} from "../../../../shared/drama/authoring-records.ts";
import {
  boundedText,
  exactKeys,
  identifier,
  listOf,
  members,
  oneOf,
  text,
  textList,
  withUniqueIds,
} from "./field-checks.ts";

const MOST_ISSUES = 500;

const reportMembers = { id: identifier, episodeId: identifier, createdAt: text, sourceFingerprint: text };

const wrongKind = "continuity issue category, severity or source is invalid";
const issueKind = {
  category: oneOf(DRAMA_ISSUE_CATEGORIES, wrongKind),
  severity: oneOf(DRAMA_ISSUE_SEVERITIES, wrongKind),
  source: oneOf<DramaContinuityIssue["source"]>(["local", "ai"], wrongKind),
};
const issueMembers = {
  id: identifier,
  shotIds: textList,
  message: boundedText(4000),
  evidence: boundedText(4000),
  suggestion: boundedText(4000),
};

export function parseDramaContinuityReport(value: unknown): DramaContinuityReport {
  const label = "continuity report";
  const fields = exactKeys(value, label, [...Object.keys(reportMembers), "scope", "issues"]);
  const { scope, issues } = fields;
  // The length is tested before the issues are parsed, so an oversized list fails early. 500
  // issues pass, 501 don't.
  if (scope !== "script-only" || !Array.isArray(issues) || issues.length > MOST_ISSUES) {
    throw new Error("continuity report scope or issues is invalid");
  }
  const parsed = withUniqueIds(listOf(parseIssue)(issues, label), "continuity report issues");
  return { ...members(fields, label, reportMembers), scope, issues: parsed };
}

function parseIssue(value: unknown): DramaContinuityIssue {
  const label = "continuity issue";
  const fields = exactKeys(value, label, Object.keys({ ...issueMembers, ...issueKind }));
  // The kind table is read first, so a wrong category is reported before a bad id or an overlong
  // message.
  return { ...members(fields, label, issueKind), ...members(fields, label, issueMembers) };
}
