/*
 * Walks a props value and throws at the first part that isn't plain JSON data or that points
 * outside the project. validateProps judges single values and array items, validateRecord judges
 * objects, and the two call each other one level deeper each time.
 */
import { MAX_PROPS_DEPTH } from "../../../../../shared/video/limits.ts";
import { containsAbsolutePath, containsExternalResource } from "../../../../../shared/video/outside-references.ts";
import { refuse } from "../contract-error.ts";
import { DANGEROUS_PROPERTIES } from "./names.ts";

export function validateProps(value: unknown, depth = 0): void {
  // The root is at depth 0, and a value exactly at the limit still passes. The limit also ends the
  // walk of an object that contains itself.
  if (depth > MAX_PROPS_DEPTH) refuse("Video Corvanta props exceed the maximum depth");
  if (value === null || typeof value === "boolean") return;
  if (typeof value === "number") {
    // JSON would turn NaN and the infinities into null without an error.
    if (!Number.isFinite(value)) refuse("Video Corvanta props must be JSON-serializable");
  } else if (typeof value === "string") {
    if (containsExternalResource(value.trim())) refuse("Video Corvanta props contain an external resource");
    if (containsAbsolutePath(value.trim())) refuse("Video Corvanta props contain an absolute path");
  } else if (Array.isArray(value)) {
    for (const item of value) validateProps(item, depth + 1);
  } else validateRecord(value, depth);
}

function validateRecord(value: unknown, depth: number): void {
  // Undefined and functions fail the first test, and a Date or a Map fails the second.
  if (typeof value !== "object" || ![Object.prototype, null].includes(Object.getPrototypeOf(value))) {
    refuse("Video Corvanta props must contain only plain JSON objects");
  }
  for (const [key, member] of Object.entries(value!)) {
    if (DANGEROUS_PROPERTIES.includes(key)) refuse("Video Corvanta props contain an unsafe key");
    validateProps(member, depth + 1);
  }
}
