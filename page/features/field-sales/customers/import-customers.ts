import type { AccountsImport, ImportMode } from "../../../../shared/field-sales/records.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import type { Roster } from "./roster-tab.ts";
import { SAMPLE_ACCOUNTS_CSV } from "./sample.ts";
import { t } from "./texts.ts";

export interface ImportSource {
  /** Names the source in the result. */
  label: string;
  /** A file comes as bytes: the host finds out how its text is encoded. */
  read(): Promise<string | Uint8Array>;
}

export const fileSource = (file: File): ImportSource => ({
  label: file.name,
  read: async () => new Uint8Array(await file.arrayBuffer()),
});

export const sampleSource = (): ImportSource => ({ label: t("sample"), read: async () => SAMPLE_ACCOUNTS_CSV });

/** Asks how to import if there are customers already. */
export async function beginFieldSalesImport(roster: Roster, source: ImportSource): Promise<void> {
  const { fieldSales } = roster;
  const data = await fieldSales.refreshFieldSalesSummary();
  // The data changed while it was read: the user starts anew with what is shown then.
  if (!data && fieldSales.data !== null) return;
  if (!data?.totals.accounts) return runFieldSalesImport(roster, source, "append");
  const mode = await askInDialog<ImportMode | "cancel">({
    title: t("modeTitle"),
    text: t("modeText"),
    signal: fieldSales.page.whileShown(),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "replace", label: t("replace") },
      { answer: "append", label: t("append") },
    ],
  });
  if (mode === "append" || mode === "replace") await runFieldSalesImport(roster, source, mode);
}

export async function runFieldSalesImport(roster: Roster, source: ImportSource, mode: ImportMode): Promise<void> {
  const { fieldSales } = roster;
  if (roster.isImporting) return;
  roster.isImporting = true;
  roster.say(t(mode === "replace" ? "replacing" : "importing"));
  try {
    const csv = await source.read();
    if (mode === "replace") fieldSales.replacing.emit();
    const result = await fieldSales.api.fsImportAccountsCsv(csv, mode);
    fieldSales.dataRevisionGuard.invalidate();
    const text = resultText(result, mode, source.label);
    if (await roster.loadFieldSalesRoster()) {
      if (result.imported) roster.say(text);
      else roster.fail(text);
    }
    // The first import hands over to planning, where the roster's own line isn't seen.
    if (fieldSales.tab === "plan" && fieldSales.hasCustomers) {
      showToast(text);
      roster.planWithCustomers();
    }
  } catch (error) {
    roster.fail(t("importFailed", { reason: errorReason(error) }));
  } finally {
    roster.isImporting = false;
    fieldSales.draw();
  }
}

/** A wrong column refuses thousands of lines, which would cover the roster. */
const MOST_LINES_NAMED = 20;

function resultText({ imported, errors }: AccountsImport, mode: ImportMode, source: string): string {
  // Without a valid row nothing has been replaced.
  const result = t(mode === "replace" && imported ? "replaced" : "imported", { count: imported, source });
  return result + skippedText(errors) + (imported ? "" : t("nothingImported"));
}

function skippedText(errors: AccountsImport["errors"]): string {
  if (!errors.length) return "";
  const problems = [...Map.groupBy(errors, ({ problem }) => problem)].map(([problem, refused]) => {
    const named = refused.slice(0, MOST_LINES_NAMED).map(({ line }) => String(line));
    if (refused.length > named.length) named.push("…");
    return t(problem === "tier" ? "tierProblem" : problem, { lines: named.join(t("lineSeparator")) });
  });
  return t("skipped", { count: errors.length, problems: problems.join(t("problemSeparator")) });
}
