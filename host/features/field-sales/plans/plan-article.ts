import type {
  FieldSalesAccount,
  FieldSalesSite,
  VisitPlan,
  VisitStop,
} from "../../../../shared/field-sales/records.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";
import { compareText, inOrder } from "./stops.ts";

const UNSCHEDULED = "未排期";

export interface PlanArticleInput {
  plan: VisitPlan;
  stops: readonly VisitStop[];
  sites: readonly FieldSalesSite[];
  accounts: readonly FieldSalesAccount[];
}

interface Visit {
  stop: VisitStop;
  site: FieldSalesSite;
  account: FieldSalesAccount;
}

/** The id stays when the plan is renamed, so that saving it again replaces its article. */
export function buildVisitPlanArticle({ plan, stops, sites, accounts }: PlanArticleInput) {
  const siteOf = new Map(sites.map((site) => [site.id, site]));
  const accountOf = new Map(accounts.map((account) => [account.id, account]));
  const visits = inOrder(stops).flatMap((stop): Visit[] => {
    const site = siteOf.get(stop.siteId);
    const account = site && accountOf.get(site.accountId);
    return account ? [{ stop, site, account }] : [];
  });
  // The agenda shows a stop without a day on the plan's, too.
  const byDay = Map.groupBy(visits, ({ stop }) => stop.plannedDay ?? plan.visitDate);
  const days = [...byDay.keys()].filter((day) => day !== null).sort(compareText);
  const sections = [...days, null].flatMap((day) => {
    const lines = byDay.get(day)?.map((visit, index) => `${index + 1}. ${renderStopLine(visit)}`);
    return lines ? [`## ${day ?? UNSCHEDULED}`, "", ...lines] : [];
  });
  const body = [`# ${plan.name}`, "", ...sections].join("\n");
  return {
    articleId: `55_VisitPlans/${plan.id}`,
    title: plan.name,
    markdown: writeFrontMatter({
      data: { name: plan.name, kind: "visitPlan", updated: nowIso() },
      body: `${body}\n`,
    }),
  };
}

export function renderStopLine({ stop, site, account }: Visit): string {
  const { startTime, endTime, timeWindowLocked } = stop;
  const facts = [account.companyName, `分级${account.tier}`, `阶段${account.stage}`, site.address]
    .join(" · ")
    // A cell of a customer list may hold several lines, which would end the stop's own.
    .replace(/\s*[\r\n]\s*/g, " ");
  const times = startTime && endTime ? ` （时间窗 ${startTime}-${endTime}）` : "";
  return facts + times + (timeWindowLocked ? " 🔒" : "");
}
