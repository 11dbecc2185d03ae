/*
 * Turns the field sales overview into counts with a state, and into a message with two flags for
 * what to show. Both functions take zero accounts as the sign of first use.
 */
import type { FieldSalesOverview } from "../../../../shared/field-sales/customer-pages.ts";
import { t } from "../texts.ts";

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

export function buildFieldSalesWorkbenchSummary(data: FieldSalesOverview): FieldSalesWorkbenchSummary {
  const { accounts, located } = data.totals;
  return { state: accounts ? "ready" : "first-use", accounts, located, plans: data.visitPlans.length };
}

/** Without data, the read has failed. */
export function buildFieldSalesWorkbenchDisplayState(data?: FieldSalesOverview): FieldSalesWorkbenchDisplayState {
  // Neither part is shown, since a failed read doesn't tell whether there are customers.
  if (!data) return { message: t("readFailed"), showFirstUse: false, showWorkbenchContent: false };
  const isFirstUse = data.totals.accounts === 0;
  return {
    message: t(isFirstUse ? "waitingForCustomers" : "readyToPlan"),
    showFirstUse: isFirstUse,
    showWorkbenchContent: !isFirstUse,
  };
}
