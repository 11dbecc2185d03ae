// These digests are part of stored ids and file names, so they must never change.
import { hash } from "node:crypto";
import { canonicalJson } from "../../../shared/canonical-json.ts";

export const hashText = (text: string): string => hash("sha256", text);

export const hashValue = (value: unknown): string => hashText(canonicalJson(value));

/** Names a record in a diagnostics id without giving its content away. */
export const shortDigest = (text: string): string => hashText(text).slice(0, 12);

export const derivedId = (prefix: string, value: unknown): string => prefix + hashValue(value).slice(0, 32);
