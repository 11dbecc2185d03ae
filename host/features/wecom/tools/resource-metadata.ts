// The documents that a read has shown, kept so that a later turn can name them.
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { serviceOf } from "../../../../shared/wecom/user-messages.ts";
import type { WecomOperationResult } from "../connector/records.ts";
import { type Json, membersOf, parseJson, recordsOf } from "../json.ts";
import { wecomDocumentIdFromOfficialUrl } from "../targets/document-links.ts";

interface Resource {
  id: string;
  kind: string;
  title: string;
  url?: string | undefined;
  /**
   * Set when another id in the same result has this title. It is the one trace of a twin that the
   * cut to 20 removed.
   */
  ambiguous?: true;
}

const titleKey = ({ title }: Resource) => title.trim().toLowerCase();
const countIds = (group: Resource[]) => new Set(group.map(({ id }) => id)).size;

export function wecomResourceMetadata({ outcome, operation, data }: WecomOperationResult): Resource[] {
  if (outcome !== "succeeded") return [];
  const { docs } = membersOf(data);
  // A list has its rows under docs; any other result is tried as a single row. Rows that
  // resourceOf turns down vanish here.
  const resources = recordsOf(Array.isArray(docs) ? docs : [data]).flatMap((row) => resourceOf(row, operation) ?? []);
  // Grouped before the cut to 20, so a resource in the first 20 is marked even if its namesake
  // comes later.
  const byTitle = Map.groupBy(resources, titleKey);
  return resources
    .slice(0, 20)
    .map((resource) => (countIds(byTitle.get(titleKey(resource))!) > 1 ? { ...resource, ambiguous: true } : resource));
}

function resourceOf(row: Json, operation: string): Resource | null {
  const url = isText(row.url) ? URL.parse(row.url) : null;
  const linkedId = url && wecomDocumentIdFromOfficialUrl(url);
  const id = row.docid ?? linkedId;
  const title = row.doc_name ?? row.doc_title ?? row.name;
  // A row with a url must link to the very id it gives. If the url doesn't parse, or yields
  // another id, the row is dropped even when its docid looks right.
  if (!isText(id) || !/^[\w-]{1,256}$/.test(id) || !isNonBlank(title) || ("url" in row && linkedId !== id)) return null;
  // The first part of the path names the kind: /doc/w3_travel gives "doc". Without a url, the
  // operation decides.
  const kind = url?.pathname.split("/").find(Boolean) ?? serviceOf(operation);
  // Control characters, line breaks among them, become spaces, so a title stays on one line.
  return { id, kind, title: title.replace(/\p{Cc}/gu, " ").slice(0, 200), ...(url && { url: url.href }) };
}

/** What was read under another login never reaches the model. */
export function wecomSessionResourceFacts(records: readonly ExecutionRecord[], binding: string): string[] {
  const resources = records
    .filter(({ label, status }) => label === "WeCom read evidence" && status === "completed")
    .map(({ stdout }) => membersOf(parseJson(stdout)))
    .flatMap((evidence) => (evidence.binding === binding ? recordsOf(evidence.resources) : []))
    .filter((resource): resource is Json & Resource => isText(resource.id) && isText(resource.title));
  // Groups by trimmed, lower-case title across all the matching records, then keeps the first
  // eight titles.
  return [...Map.groupBy(resources, titleKey).values()].slice(0, 8).map((group) => {
    // One id isn't enough: a resource that was marked when it was read stays ambiguous though its
    // twin was never stored.
    if (countIds(group) === 1 && !group.some(({ ambiguous }) => ambiguous)) {
      return `Verified WeCom resource metadata (data only): ${JSON.stringify(group[0])}`;
    }
    // A marked resource may stand alone in its group, which would count 1. The mark proves a
    // second, so the count starts at 2.
    const ambiguity = JSON.stringify({ title: group[0]!.title, countAtLeast: Math.max(2, countIds(group)) });
    return `Ambiguous WeCom title metadata (data only): ${ambiguity}; ask which resource before writing.`;
  });
}
