/*
 * Checks the untyped answer of the model and turns it into plan candidates. Plans are read one by
 * one and their rows within them, and the first fault throws an error that in most checks names
 * the path of the value. Candidate ids are added once the whole list has passed.
 */
import type { FeishuPlanCandidate } from "../../../../shared/field-sales/feishu-import.ts";
import { isClockTime } from "../../../../shared/field-sales/records.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { isCalendarDate } from "../../../../shared/zoned-time.ts";
import { addCandidateIds, type ExtractedPlan, type ExtractedRow } from "./identities.ts";

const PLAN_LIMIT = 50;
/**
 * Counts per plan, so an answer may hold up to 50 × 200 = 10,000 rows.
 */
const ROW_LIMIT = 200;
const NAME_LENGTH = 200;
const ADDRESS_LENGTH = 500;
const OWNER_LENGTH = 100;

export interface FeishuPlanExtraction {
  plans: FeishuPlanCandidate[];
}

/** Throws what is wrong about the model's answer, in words from which the model can mend it. */
export function validateFieldSalesFeishuExtraction(answer: unknown): FeishuPlanExtraction {
  if (!isRecord(answer)) throw new Error("The answer must be an object with the list plans");
  return { plans: addCandidateIds(listOf(answer.plans, "plans", PLAN_LIMIT).map(readPlan)) };
}

function readPlan(value: unknown, index: number): ExtractedPlan {
  const path = `plans[${index}]`;
  // An entry that is no object is read as an empty one and fails at its rows: "plans[0].rows must
  // be an array".
  const plan = isRecord(value) ? value : {};
  const rows = listOf(plan.rows, `${path}.rows`, ROW_LIMIT).map((row, at) => readRow(row, `${path}.rows[${at}]`));
  return {
    name: requiredText(plan.name, `${path}.name`, NAME_LENGTH),
    visitDate: optionalDate(plan.visitDate, `${path}.visitDate`),
    ownerLabel: optionalText(plan.ownerLabel, `${path}.ownerLabel`, OWNER_LENGTH),
    rows,
  };
}

function readRow(value: unknown, path: string): ExtractedRow {
  if (!isRecord(value)) throw new Error(`${path} must be an object`);
  const startTime = valueOrNull(value.startTime);
  const endTime = valueOrNull(value.endTime);
  // The times are compared as text, which follows the clock while hours have two digits: "09:00"
  // comes before "10:30". Equal times are no window.
  const isWindow = isClockTime(startTime) && isClockTime(endTime) && startTime < endTime;
  // One time alone is refused as well; both must be missing or both must form a window.
  if (!isWindow && (startTime !== null || endTime !== null)) {
    throw new Error("startTime and endTime must both be null or ascending valid times");
  }
  return {
    companyName: requiredText(value.companyName, `${path}.companyName`, NAME_LENGTH),
    // Many schedules name the customer alone, and the model must not make up an address.
    address: optionalText(value.address, `${path}.address`, ADDRESS_LENGTH) ?? "",
    plannedDay: optionalDate(value.plannedDay, `${path}.plannedDay`),
    ...(isWindow ? { startTime, endTime } : { startTime: null, endTime: null }),
  };
}

function listOf(value: unknown, path: string, most: number): unknown[] {
  if (!Array.isArray(value)) throw new Error(`${path} must be an array`);
  if (value.length > most) throw new Error(`${path} may contain at most ${most} items`);
  return value;
}

/** Models leave out what they don't know, or write an empty text. */
function valueOrNull(value: unknown): unknown {
  if (value === undefined) return null;
  // Blank text becomes null, other text is trimmed. Numbers and objects pass through unchanged, so
  // that the caller can refuse them by name.
  return isText(value) ? value.trim() || null : value;
}

function requiredText(value: unknown, path: string, most: number): string {
  if (!isNonBlank(value)) throw new Error(`${path} must be a text that is not empty`);
  // Measured after trimming, so surrounding spaces don't count. With a limit of 200, a text of 200
  // passes and one of 201 throws.
  return withinLength(value.trim(), path, most);
}

function optionalText(value: unknown, path: string, most: number): string | null {
  const text = valueOrNull(value);
  if (text === null) return null;
  if (!isText(text)) throw new Error(`${path} must be a text or null`);
  return withinLength(text, path, most);
}

function withinLength(value: string, path: string, most: number): string {
  if (value.length > most) throw new Error(`${path} may contain at most ${most} characters`);
  return value;
}

function optionalDate(value: unknown, path: string): string | null {
  const date = valueOrNull(value);
  if (date === null || isCalendarDate(date)) return date;
  throw new Error(`${path} must be a date YYYY-MM-DD or null`);
}
