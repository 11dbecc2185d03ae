import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { t } from "../texts.ts";
import { isLocated, primarySitesOf } from "./roster-rows.ts";

export interface FieldSalesWorkbenchSummary {
  state: "first-use" | "ready";
  accounts: number;
  located: number;
  plans: number;
}

export interface FieldSalesWorkbenchDisplayState {
  message: string;
  showFirstUse: boolean;
  showWorkbenchContent: boolean;
}

export function buildFieldSalesWorkbenchSummary(data: FieldSalesData): FieldSalesWorkbenchSummary {
  const sites = primarySitesOf(data);
  return {
    state: data.accounts.length ? "ready" : "first-use",
    accounts: data.accounts.length,
    located: data.accounts.filter(({ id }) => isLocated(sites.get(id))).length,
    plans: data.visitPlans.length,
  };
}

/** Without data, the read has failed. */
export function buildFieldSalesWorkbenchDisplayState(data?: FieldSalesData): FieldSalesWorkbenchDisplayState {
  if (!data) return { message: t("readFailed"), showFirstUse: false, showWorkbenchContent: false };
  const isFirstUse = data.accounts.length === 0;
  return {
    message: t(isFirstUse ? "waitingForCustomers" : "readyToPlan"),
    showFirstUse: isFirstUse,
    showWorkbenchContent: !isFirstUse,
  };
}
