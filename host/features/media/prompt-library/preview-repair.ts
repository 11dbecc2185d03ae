import { isRecord, isText } from "../../../../shared/rules.ts";

type Case = Record<string, unknown>;

const PREVIEWS = ["mediaUrl", "posterUrl"] as const;

/** Null is a value: it says that the case has no such picture. */
const isUnavailable = (address: unknown) => isText(address) && URL.parse(address)?.protocol !== "https:";

const lacksPreview = (one: unknown): one is Case => isRecord(one) && PREVIEWS.some((key) => isUnavailable(one[key]));

/** Gives public cases that have lost a preview the one of the same case in the offline library. */
export async function recoverRemotePreviews(cases: unknown[], readBaseline: () => Promise<Case>): Promise<unknown[]> {
  if (!cases.some(lacksPreview)) return cases;
  // Without a readable offline library the cases stay as they are.
  const known = (await readBaseline().catch(() => null))?.cases;
  if (!Array.isArray(known)) return cases;
  const bySlug = new Map(known.filter(isRecord).map((one) => [one.slug, one]));
  return cases.map((one) => (lacksPreview(one) && isText(one.slug) ? repaired(one, bySlug.get(one.slug)) : one));
}

function repaired(remote: Case, baseline: Case | undefined): Case {
  if (!baseline || baseline.sourceUrl !== remote.sourceUrl || baseline.mediaType !== remote.mediaType) return remote;
  const replaced = PREVIEWS.filter((key) => isUnavailable(remote[key]) && isReplacement(key, baseline[key]));
  return { ...remote, ...Object.fromEntries(replaced.map((key) => [key, baseline[key]])) };
}

function isReplacement(key: (typeof PREVIEWS)[number], address: unknown): boolean {
  if (!isText(address)) return key === "posterUrl" && address === null;
  const url = URL.parse(address);
  return url?.protocol === "https:" && !url.username && !url.password;
}
