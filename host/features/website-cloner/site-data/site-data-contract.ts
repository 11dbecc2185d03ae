// A repair can silence the compiler by weakening the type of the site's content. This finds that before the next build.
import { join } from "node:path";
import type { ProjectFileReader } from "../../../permissions/security/project-files.ts";
import { enumerateRepairProjectSourceFiles } from "../project/project-listing.ts";
import { exportsType } from "../project/type-exports.ts";
import {
  recordWebsiteClonerSectionAccesses,
  type SectionAccesses,
  websiteClonerImportsAuthoritativeSiteData,
  websiteClonerSiteDataContractIsWeak,
  websiteClonerSiteDataSectionKeys,
} from "./site-data-rules.ts";

export const DATA_CONTRACT_FAILED = "Website Cloner data contract preflight failed:";

const mostBytes = 2 * 1024 * 1024;

/** Returns null if the contract holds or the project has no data module. */
export function validateWebsiteClonerProjectDataContract(
  projectDirectory: string,
  readFile: ProjectFileReader,
): string | null {
  const read = (path: string) => readFile(join(projectDirectory, path), mostBytes);
  const dataModule = read("src/lib/site-data.ts").bytes?.toString();
  if (dataModule === undefined) return null;

  const failures = [
    /\b(?:type|interface)\s+SiteData\b\s*(?:[={<]|extends\b)/.test(dataModule) &&
      "src/lib/site-data.ts declares a local SiteData replacement; import the authoritative SiteData from src/types/index.ts instead.",
    typesFailure(read("src/types/index.ts")),
    !websiteClonerImportsAuthoritativeSiteData(dataModule) &&
      "src/lib/site-data.ts must import SiteData from src/types/index.ts and export siteData satisfies SiteData.",
  ];
  const accesses: SectionAccesses = new Map();
  for (const path of enumerateRepairProjectSourceFiles(projectDirectory).files) {
    const source = (/\.[cm]?[jt]sx?$/i.test(path) && read(path).bytes?.toString()) || "";
    if (/\bsiteData\s+as\s+any\b/.test(source)) {
      failures.push(
        `${path} casts siteData to any; keep the authoritative contract visible and fix the real shape mismatch.`,
      );
    }
    recordWebsiteClonerSectionAccesses(source, path, accesses);
  }
  failures.push(missingKeysFailure(accesses, websiteClonerSiteDataSectionKeys(dataModule)));

  const lines = failures.flatMap((failure) => (failure ? `- ${failure}` : []));
  return lines.length > 0 ? [DATA_CONTRACT_FAILED, ...lines].join("\n") : null;
}

function typesFailure({ bytes, refusal }: ReturnType<ProjectFileReader>): string | false {
  if (refusal === "missing")
    return "src/types/index.ts is missing; restore the single authoritative SiteData contract.";
  if (refusal) return "src/types/index.ts could not be read for SiteData contract verification.";
  const types = bytes.toString();
  if (!exportsType(types, "SiteData"))
    return "src/types/index.ts must export the authoritative SiteData type or interface.";
  return (
    websiteClonerSiteDataContractIsWeak(types) &&
    "src/types/index.ts weakens SiteData to any; define the real shared object shape instead of any, Record<string, any>, or [key: string]: any."
  );
}

function missingKeysFailure(accesses: SectionAccesses, keys: Set<string> | null): string | false {
  const entries = [...accesses]
    .filter(([key]) => !keys?.has(key))
    .map(([key, paths]) => `${key} (${[...paths].sort().join(", ")})`);
  return (
    entries.length > 0 && `siteData.sections is missing keys consumed by components: ${entries.sort().join("; ")}.`
  );
}
