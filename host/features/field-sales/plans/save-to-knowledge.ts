import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { planWithId } from "./edit-plan.ts";
import { buildVisitPlanArticle } from "./plan-article.ts";
import { stopsOfPlan } from "./stops.ts";

/** Writes the plan into the user's vault. The page has asked for it, so no other approval follows. */
export async function addVisitPlanToMemory(host: Host, planId: string): Promise<{ articleId: string }> {
  const plan = await host.fieldSalesRecords.use((store) => planWithId(store, planId));
  const { sites, accounts, visitStops } = await host.fieldSalesRecords.ask("visited", {});
  const article = buildVisitPlanArticle({ plan, stops: stopsOfPlan(visitStops, planId), sites, accounts });
  const { proposalId, articleId } = await host.knowledgeBase.proposeWrite(article.articleId, article.markdown);
  await host.knowledgeBase.confirmWrite(proposalId);
  // The article is saved; the index catches up with the next rebuild.
  await host.knowledgeBase.reindex().catch(() => {});
  await host.fieldSalesRecords.use((store) => {
    const plan = store.listVisitPlans().find(({ id }) => id === planId);
    if (plan) store.upsertVisitPlan({ ...plan, memoryArticleId: articleId });
  });
  return { articleId };
}
