import type {
  CarriedRecord,
  FieldSalesAccount,
  FieldSalesData,
  FieldSalesSite,
  VisitPlan,
  VisitStop,
} from "../../../../shared/field-sales/records.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { parseInSlices } from "./parse-in-slices.ts";
import { createRecordFiles, type SyncFiles } from "./record-files.ts";

type List = keyof FieldSalesData;

/** In the order in which they are written. */
const files = {
  accounts: "accounts.json",
  sites: "sites.json",
  contacts: "contacts.json",
  opportunities: "opportunities.json",
  visitPlans: "visit-plans.json",
  visitStops: "visit-stops.json",
} as const satisfies Record<List, string>;
const lists = Object.keys(files) as List[];

const JOURNAL = "replace-data-journal.json";

export type FieldSalesStore = ReturnType<typeof createFieldSalesStore>;

/**
 * The customers and visit plans on disk. It keeps nothing in memory, and each call has ended when it returns. Creating it
 * undoes a replacement of all data that was cut short.
 */
export function createFieldSalesStore(root: string, options: { fs?: SyncFiles } = {}) {
  const folder = createRecordFiles(root, {
    fs: options.fs,
    outsideMessage: "Field Sales storage path is outside its root",
  });
  /** Lists whose files hold no records. Their first write keeps what is there under another name. */
  const damaged = new Set<List>();

  function read<Name extends List>(list: Name): FieldSalesData[Name] {
    const text = folder.readText(files[list]);
    const records = text === null ? [] : parseRecords(text);
    if (records) damaged.delete(list);
    else damaged.add(list);
    return (records ?? []) as FieldSalesData[Name];
  }

  function keepDamaged(list: List): void {
    if (damaged.delete(list) && folder.has(files[list])) folder.moveAside(files[list]);
  }

  function write<Name extends List>(list: Name, records: FieldSalesData[Name]): void {
    folder.prepare(files[list], records);
    keepDamaged(list);
    folder.putInPlace(files[list]);
  }

  /** Replaces the stored records with the same ids, and appends the others. */
  function saveAll<Name extends List>(list: Name, changed: FieldSalesData[Name]): void {
    const byId = new Map<string, CarriedRecord>(changed.map((record) => [record.id, record]));
    const kept = read(list).map((record) => {
      const next = byId.get(record.id);
      byId.delete(record.id);
      return next ?? record;
    });
    write(list, [...kept, ...byId.values()] as FieldSalesData[Name]);
  }

  function save<One extends CarriedRecord>(list: List, record: One): One {
    saveAll(list, [record] as never);
    return record;
  }

  function readData(): FieldSalesData {
    return {
      accounts: read("accounts"),
      sites: read("sites"),
      contacts: read("contacts"),
      opportunities: read("opportunities"),
      visitPlans: read("visitPlans"),
      visitStops: read("visitStops"),
    };
  }

  /** The same for a long list, which would hold the host. */
  async function readDataInSlices(): Promise<FieldSalesData> {
    const data: Partial<Record<List, CarriedRecord[]>> = {};
    for (const list of lists) {
      const bytes = folder.readBytes(files[list]);
      const records = bytes && (await parseInSlices(bytes).catch(() => null));
      data[list] = records && areRecords(records) ? records : read(list);
    }
    return data as unknown as FieldSalesData;
  }

  /** Only this needs room on the disk, so it is done for all files before the first one is replaced. */
  function prepareAll(data: FieldSalesData): void {
    try {
      for (const list of lists) folder.prepare(files[list], data[list]);
    } catch (error) {
      for (const list of lists) folder.discardPrepared(files[list]);
      throw error;
    }
  }

  function putAllInPlace(): void {
    for (const list of lists) {
      keepDamaged(list);
      folder.putInPlace(files[list]);
    }
  }

  function undoReplacement(): void {
    const journal: unknown = JSON.parse(folder.readText(JOURNAL) ?? "null");
    if (!isRecord(journal) || !lists.every((list) => Array.isArray(journal[list]))) {
      throw new Error("The Field Sales replacement journal can't be read");
    }
    prepareAll(journal as unknown as FieldSalesData);
    putAllInPlace();
    folder.remove(JOURNAL);
  }

  function replaceData(data: FieldSalesData): void {
    // Indenting takes longer than all else that an import does.
    folder.write(JOURNAL, readData(), 0);
    try {
      prepareAll(data);
    } catch (error) {
      folder.remove(JOURNAL);
      throw error;
    }
    try {
      putAllInPlace();
      folder.remove(JOURNAL);
    } catch (error) {
      undoReplacement();
      throw error;
    }
  }

  if (folder.has(JOURNAL)) undoReplacement();

  return {
    readData,
    readDataInSlices,
    listAccounts: () => read("accounts"),
    listSites: () => read("sites"),
    listContacts: () => read("contacts"),
    listOpportunities: () => read("opportunities"),
    listVisitPlans: () => read("visitPlans"),
    listVisitStops: () => read("visitStops"),
    upsertAccount: (account: FieldSalesAccount) => save("accounts", account),
    upsertSite: (site: FieldSalesSite) => save("sites", site),
    upsertSites: (sites: FieldSalesSite[]) => saveAll("sites", sites),
    upsertContact: (contact: CarriedRecord) => save("contacts", contact),
    upsertOpportunity: (opportunity: CarriedRecord) => save("opportunities", opportunity),
    upsertVisitPlan: (plan: VisitPlan) => save("visitPlans", plan),
    upsertVisitStop: (stop: VisitStop) => save("visitStops", stop),
    upsertVisitStops: (stops: VisitStop[]) => saveAll("visitStops", stops),
    /** Returns false if there is no such plan. */
    deleteVisitPlanCascade(planId: string): boolean {
      const plans = read("visitPlans");
      const kept = plans.filter(({ id }) => id !== planId);
      if (kept.length === plans.length) return false;
      write("visitPlans", kept);
      write(
        "visitStops",
        read("visitStops").filter(({ visitPlanId }) => visitPlanId !== planId),
      );
      return true;
    },
    deleteVisitStop(stopId: string): void {
      write(
        "visitStops",
        read("visitStops").filter(({ id }) => id !== stopId),
      );
    },
    /** Whatever interrupts it, what remains is all old or all new. */
    replaceData,
    clearAll: () =>
      replaceData({ accounts: [], sites: [], contacts: [], opportunities: [], visitPlans: [], visitStops: [] }),
  };
}

function parseRecords(text: string): CarriedRecord[] | null {
  try {
    const records: unknown = JSON.parse(text);
    return areRecords(records) ? records : null;
  } catch {
    return null;
  }
}

const areRecords = (value: unknown): value is CarriedRecord[] =>
  Array.isArray(value) && value.every((one) => isRecord(one) && isText(one.id));
