import type { VisitPlans } from "../plan/visit-plans.ts";
import { createFeishuImport } from "./dialog.ts";
import { t } from "./texts.ts";

/** Returns the function that opens the import. Afterwards the first plan that it made or updated is shown. */
export function createPlanImport(plans: VisitPlans): () => void {
  return createFeishuImport({
    page: plans.fieldSales.page,
    applied({ applied, data }) {
      plans.takeData(data);
      if (applied[0]) plans.selectPlan(applied[0].planId);
      plans.say(t("applied", { count: applied.length }));
      // The first customers may have come with the import; their map is still to be made.
      void plans.activate();
    },
  });
}
