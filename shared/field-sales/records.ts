import { z } from "zod";
import { count } from "../schemas.ts";
import { isCalendarDate } from "../zoned-time.ts";

/** True for a time of day, as "09:30". */
export const isClockTime = (value: unknown): value is string =>
  typeof value === "string" && /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(value);

const id = z.string().min(1);
const day = z.string().refine(isCalendarDate, "must be a date");
const clockTime = z.string().refine(isClockTime, "must be a time of day");
const coordinate = z.number().nullable();

/** One customer company. */
export const FieldSalesAccount = z.object({
  id,
  companyName: z.string(),
  industry: z.string(),
  tier: z.enum(["A", "B", "C"]),
  stage: z.string(),
  ownerUserId: z.string(),
  createdAt: z.string(),
});
export type FieldSalesAccount = z.infer<typeof FieldSalesAccount>;
export type CustomerTier = FieldSalesAccount["tier"];

/** One place of an account that can be visited. */
export const FieldSalesSite = z.object({
  id,
  accountId: id,
  address: z.string(),
  /** Null until the site is located. */
  lat: coordinate,
  lng: coordinate,
  countryCode: z.string(),
  /** Province, city and district; empty until the site is located. */
  admin1: z.string(),
  admin2: z.string(),
  district: z.string(),
  isPrimary: z.boolean(),
});
export type FieldSalesSite = z.infer<typeof FieldSalesSite>;

/** Ties a plan to the part of a Feishu document that it was made from. */
export interface FeishuPlanBinding {
  sourceId: string;
  canonicalUrl: string;
  candidateId: string;
  revisionId: number;
  contentHash: string;
  appliedAt: string;
  /** The site at which each row of the document was placed. */
  rowMappings: Record<string, string>;
}

export interface VisitPlan {
  id: string;
  name: string;
  ownerUserId: string;
  status: "draft" | "active" | "done";
  createdAt: string;
  visitDate: string | null;
  /** The plan's article in the knowledge base, once it was saved there. */
  memoryArticleId?: string;
  feishuBinding?: FeishuPlanBinding;
}

/** One visit of one site within a plan. */
export const VisitStop = z.object({
  id,
  visitPlanId: id,
  siteId: id,
  /** The position within the plan, from 0. */
  orderIndex: count,
  /** Null for a stop that has no day yet. */
  plannedDay: day.nullable(),
  startTime: clockTime.nullable(),
  endTime: clockTime.nullable(),
  /** True for a time window that the user fixed by hand. */
  timeWindowLocked: z.boolean(),
  status: z.enum(["planned", "done", "cancelled", "no_show"]),
});
export type VisitStop = z.infer<typeof VisitStop>;
export type VisitStopStatus = VisitStop["status"];

/** Contacts and opportunities are kept as they are; nothing here reads them. */
export interface CarriedRecord {
  id: string;
}

export interface FieldSalesData {
  accounts: FieldSalesAccount[];
  sites: FieldSalesSite[];
  contacts: CarriedRecord[];
  opportunities: CarriedRecord[];
  visitPlans: VisitPlan[];
  visitStops: VisitStop[];
}

/** "replace" removes all customers and plans, if the list has at least one valid customer. */
export type ImportMode = "append" | "replace";

export interface AccountsImport {
  imported: number;
  /** The refused lines, and what of each can't be used. */
  errors: { line: number; reason: string; problem: "header" | "company" | "tier" }[];
}

/** A place at which routes start. */
export const FieldSalesOrigin = z.object({
  /** The page uses "company" and "home". */
  id,
  label: z.string(),
  address: z.string(),
  lat: coordinate,
  lng: coordinate,
});
export type FieldSalesOrigin = z.infer<typeof FieldSalesOrigin>;

/** A member that is absent or null keeps its value; an empty key removes the key. */
export const FieldSalesConfigSave = z.object({
  amapJsApiKey: z.string().nullish(),
  amapSecurityCode: z.string().nullish(),
  origins: z.array(FieldSalesOrigin).nullish(),
  /** Unlike the others, null removes the default. */
  defaultOriginId: z.string().nullable().optional(),
});
export type FieldSalesConfigSave = z.infer<typeof FieldSalesConfigSave>;

export interface FieldSalesConfig {
  /** The user's own keys; empty when there are none. */
  amapJsApiKey: string;
  amapSecurityCode: string;
  origins: FieldSalesOrigin[];
  /** The origin preselected for routes. */
  defaultOriginId: string | null;
}

/** The settings with the keys that count now. */
export interface EffectiveFieldSalesConfig extends FieldSalesConfig {
  amapKeySource: "user" | "official" | "none";
}
