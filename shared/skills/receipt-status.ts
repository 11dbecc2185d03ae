/*
 * Counts a receipt as successful whatever its status, except "failed" and "cancelled".
 */
import type { SkillReceipt } from "./skill-receipts.ts";

export const isSuccessfulReceipt = ({ status }: SkillReceipt): boolean => status !== "failed" && status !== "cancelled";
