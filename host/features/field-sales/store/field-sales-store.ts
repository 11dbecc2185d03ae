import type {
  CarriedRecord,
  FieldSalesAccount,
  FieldSalesData,
  FieldSalesSite,
  VisitPlan,
  VisitStop,
} from "../../../../shared/field-sales/records.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { HeldContent } from "../../../core/storage/damaged-files.ts";
import { parseInSlices, RECORD_END } from "./parse-in-slices.ts";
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

const contents: Record<List, HeldContent> = {
  accounts: { "zh-CN": "客户名单", "en-US": "The list of customers" },
  sites: { "zh-CN": "客户地址", "en-US": "The customers' addresses" },
  contacts: { "zh-CN": "客户联系人", "en-US": "The customers' contacts" },
  opportunities: { "zh-CN": "客户商机", "en-US": "The customers' opportunities" },
  visitPlans: { "zh-CN": "拜访计划", "en-US": "The visit plans" },
  visitStops: { "zh-CN": "拜访计划的站点", "en-US": "The stops of the visit plans" },
};

const JOURNAL = "replace-data-journal.json";
const interruptedChange = {
  "zh-CN": "一次中断的客户导入的记录",
  "en-US": "The record of an interrupted customer import",
};

export const noRecords = (): FieldSalesData => ({
  accounts: [],
  sites: [],
  contacts: [],
  opportunities: [],
  visitPlans: [],
  visitStops: [],
});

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

  function read<Name extends List>(list: Name): FieldSalesData[Name] {
    const text = folder.readText(files[list]);
    const recovery = { parse: parseRecords, salvage: wholeRecords, holds: contents[list] };
    const records = text === null ? null : tryToParse(text);
    return (records ?? folder.recover(files[list], recovery) ?? []) as FieldSalesData[Name];
  }

  function putInPlace(list: List): void {
    folder.keepPrevious(files[list]);
    folder.putInPlace(files[list]);
    folder.keepFirst(files[list]);
  }

  function write<Name extends List>(list: Name, records: FieldSalesData[Name]): void {
    folder.prepare(files[list], records);
    putInPlace(list);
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
      const bytes = await folder.readInBackground(files[list]);
      data[list] = (bytes && (await parseInSlices(bytes, areRecords).catch(() => null))) ?? read(list);
    }
    return data as unknown as FieldSalesData;
  }

  /** Only this needs room on the disk, so it is done for all files before the first one is replaced. */
  function prepareAll(data: Partial<FieldSalesData>): void {
    const given = lists.filter((list) => data[list]);
    try {
      for (const list of given) folder.prepare(files[list], data[list]);
    } catch (error) {
      for (const list of given) folder.discardPrepared(files[list]);
      throw error;
    }
  }

  function putAllInPlace(): void {
    for (const list of lists) putInPlace(list);
  }

  function undoReplacement(): void {
    // Each list is whole without it, though they may be of two times.
    const journal = folder.recover(JOURNAL, { parse: parseJournal, holds: interruptedChange });
    if (!journal) return;
    prepareAll(journal);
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
    list: read,
    /** Another text after each change of the list. */
    versionOf: (list: List) => folder.versionOf(files[list]),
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
      const keptStops = read("visitStops").filter(({ visitPlanId }) => visitPlanId !== planId);
      // Smaller than what they replace, but a full disk may take the one and refuse the other.
      prepareAll({ visitPlans: kept, visitStops: keptStops });
      for (const list of ["visitPlans", "visitStops"] as const) putInPlace(list);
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
    clearAll(): void {
      replaceData(noRecords());
      for (const list of lists) folder.forgetPrevious(files[list]);
    },
  };
}

function parseJournal(text: string): FieldSalesData {
  const journal: unknown = JSON.parse(text);
  if (isRecord(journal) && lists.every((list) => Array.isArray(journal[list]))) return journal as never;
  throw new Error("The journal is damaged");
}

function parseRecords(text: string): CarriedRecord[] {
  const records: unknown = JSON.parse(text);
  if (areRecords(records)) return records;
  throw new Error("The list of records is damaged");
}

/** The records of a damaged list that are whole. What follows the last end of a record is none. */
function wholeRecords(text: string): CarriedRecord[] | null {
  const pieces = text.split(RECORD_END).slice(0, -1);
  const records = pieces.flatMap((piece) => tryToParse(`[${piece.replace(/^[[,\s]+/, "")}${RECORD_END}]`) ?? []);
  return records.length > 0 ? records : null;
}

function tryToParse(text: string): CarriedRecord[] | null {
  try {
    return parseRecords(text);
  } catch {
    return null;
  }
}

const areRecords = (value: unknown): value is CarriedRecord[] =>
  Array.isArray(value) && value.every((one) => isRecord(one) && isText(one.id));
