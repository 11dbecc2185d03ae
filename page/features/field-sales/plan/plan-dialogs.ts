/*
 * Asks in a dialog before a plan is created, renamed, deleted or written to memory, and does the
 * work while the dialog is still open. Each step runs through `orReason`, which turns an error
 * into a text for the dialog, so that what follows `askInDialog` counts on a step that went
 * through. The selection and the summary line change there, after the data has been brought up to
 * date.
 */
import { html, nothing } from "lit-html";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { t } from "./texts.ts";
import type { VisitPlans } from "./visit-plans.ts";

const cancel = () => ({ answer: "cancel", label: t("cancel") }) as const;

type PlanText = Parameters<typeof t>[0];

/** Runs a dialog's step; a failure stays in the dialog with its reason. */
const orReason = (failure: PlanText, step: () => Promise<void>): Promise<string | undefined> =>
  step().then(
    () => undefined,
    (error) => t(failure, { reason: errorReason(error) }),
  );

/** Creates a plan, or renames the given one. */
async function editPlan(plans: VisitPlans, renamed?: { id: string; name: string }): Promise<void> {
  const { api, page } = plans.fieldSales;
  // Carries the id out of `run`, whose return value is taken up by the text of a failure.
  let planId = "";

  async function run(values: FormData): Promise<string | undefined> {
    const name = String(values.get("planName")).trim();
    if (!name) return t("planNameMissing");
    return orReason(renamed ? "renameFailed" : "createFailed", async () => {
      // Renaming shows no date field, so `get` gives null there; a date left empty also ends up as
      // null rather than as an empty string.
      const day = String(values.get("visitDay") ?? "") || null;
      const plan = await (renamed ? api.fsRenamePlan(renamed.id, name) : api.fsCreatePlan(name, [], day));
      planId = plan.id;
      await plans.reload();
    });
  }

  const answer = await askInDialog({
    title: t(renamed ? "renameTitle" : "createTitle"),
    signal: page.whileShown(),
    content: html`<label class="field">
        <span class="label">${t("planName")}</span>
        <input class="input" name="planName" autocomplete="off" maxlength="200" value=${renamed?.name ?? ""} placeholder=${t("planNameHint")}
          @focus=${({ target }: Event) => renamed && (target as HTMLInputElement).select()} />
      </label>
      ${renamed ? nothing : html`<label class="field"><span class="label">${t("visitDay")}</span><input type="date" class="input" name="visitDay" max="9999-12-31" /></label>`}`,
    actions: [cancel(), { answer: "save", label: t(renamed ? "save" : "createPlan"), run }],
  });
  if (answer !== "save") return;
  // A new plan becomes the chosen one; a renamed one is chosen again, by the id that came back
  // from the call.
  plans.selectPlan(planId);
  if (renamed) plans.say(t("renamed"));
}

export const openCreateModal = (plans: VisitPlans): Promise<void> => editPlan(plans);

export async function openRenameModal(plans: VisitPlans): Promise<void> {
  if (plans.plan) await editPlan(plans, plans.plan);
}

export async function openDeleteModal(plans: VisitPlans): Promise<void> {
  const { plan, stops } = plans;
  if (!plan) return;
  const { api, page } = plans.fieldSales;
  const answer = await askInDialog({
    title: t("deleteTitle"),
    text: t("deleteText", { name: plan.name, count: stops.length }),
    content: html`<p><strong>${t("deleteNotice")}</strong><br />${t("deleteMemoryStays")}</p>`,
    signal: page.whileShown(),
    actions: [
      cancel(),
      {
        answer: "delete",
        label: t("remove"),
        danger: true,
        // The answer to the deletion is itself the new data, so it is taken over without a reload,
        // before `next` is looked up below.
        run: () => orReason("deleteFailed", async () => plans.takeData(await api.fsDeletePlan(plan.id))),
      },
    ],
  });
  if (answer !== "delete") return;
  // The last plan of the list takes over; with none left, null clears the choice and the line
  // shows the starting hint.
  const next = plans.data?.visitPlans.at(-1)?.id ?? null;
  plans.selectPlan(next);
  plans.say(t(next ? "deleted" : "start"));
}

export async function openMemoryModal(plans: VisitPlans): Promise<void> {
  const { plan, stops } = plans;
  if (!plan || !stops.length) return;
  const { api, page } = plans.fieldSales;
  // A plan that has an article already gets a notice about overwriting and another button label;
  // the call is the same either way.
  const isUpdate = Boolean(plan.memoryArticleId);
  const answer = await askInDialog({
    title: t("memoryTitle"),
    text: t("memoryText", { name: plan.name, count: stops.length }),
    ...(isUpdate && { content: html`<p><strong>${t("memoryExists")}</strong><br />${t("memoryOverwrite")}</p>` }),
    signal: page.whileShown(),
    actions: [
      cancel(),
      {
        answer: "save",
        label: t(isUpdate ? "updateMemory" : "addMemory"),
        run: () =>
          orReason("memoryFailed", async () => {
            await api.fsAddPlanToMemory(plan.id);
            await plans.reload();
          }),
      },
    ],
  });
  if (answer === "save") plans.say(t("memorySaved"));
}
