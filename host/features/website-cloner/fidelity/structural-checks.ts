// A blocking failure keeps the whole project from being written, so each check reports only what is certain.
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import { isSmallIcon, publicPathOf } from "../pack/asset-paths.ts";
import { EVIDENCE_DOCUMENT_NAMES } from "../pack/evidence-documents.ts";
import { websiteClonerComponentNameForSection } from "../pack/section-names.ts";
import {
  copiedLocalAssetFailuresFromSummary,
  copiedLocalImageUtilizationFailureFromSummary,
  heroVideoFailureFromSummary,
  siteDataSectionsConsumptionFailure,
} from "./copied-assets.ts";
import {
  copiedLocalAssetsFromSummary,
  type EvidenceSummary,
  evidenceAssetNeedlesFromSummary,
  evidenceLabelsFromUnknown,
  parseObject,
} from "./evidence-summary.ts";
import { projectImports, renderedModules, sourceModules } from "./project-imports.ts";
import {
  cssClassSelectors,
  jsxClassNames,
  websiteClonerComponentSpecCount,
  websiteClonerFilePathEndsWith,
  websiteClonerFileText,
} from "./project-texts.ts";
import { statefulVariantAssetFailuresFromSummary } from "./state-variants.ts";

/**
 * The gate fills this once, and each check takes from it what it needs. appSource and styleText
 * keep their letter case because class names are compared exactly; a term sought in the other two
 * has to be lowered first.
 */
export interface CheckedProject {
  files: readonly GeneratedFile[];
  summary: EvidenceSummary;
  /** These two are in lower case. */
  renderCode: string;
  dataText: string;
  appSource: string;
  styleText: string;
}

/**
 * Null and false both mean that nothing was found, which lets a check write `condition && text`.
 */
type Failure = string | null | false;

/** Failure texts are read back by splitting them at ";". */
export function listFailure(phrase: string, details: readonly string[]): Failure {
  // A detail such as "a;b" is written "a,b"; otherwise its second half would be read back as
  // another failure. The phrase isn't treated this way, so it must not contain a ";" itself. An
  // empty list gives false.
  return details.length > 0 && `${phrase}: ${firstDistinct(details, 24).join(", ").replaceAll(";", ",")}`;
}

export function structuralFailures(project: CheckedProject): string[] {
  // The order here is the order of the failures in the finished text.
  const checks = [checkEvidenceFiles, checkScaffold, checkComponents, checkHiddenTerms, checkClassNames, checkAssets];
  return checks.flatMap((check) => check(project)).filter((failure) => typeof failure === "string");
}

function checkEvidenceFiles({ files }: CheckedProject): Failure[] {
  // `filter` makes a new array, so the push below doesn't alter the shared list of names.
  const missing = EVIDENCE_DOCUMENT_NAMES.filter((name) => !websiteClonerFilePathEndsWith(files, name));
  if (websiteClonerComponentSpecCount(files) === 0) missing.push("docs/research/components/*.spec.md");
  const snapshot = parseObject(websiteClonerFileText(files, "TARGET_SNAPSHOT.json"));
  return [
    listFailure("Evidence v3 artifacts missing from collected files", missing),
    !(snapshot?.finalUrl && snapshot.locale) && "TARGET_SNAPSHOT.json must record finalUrl and locale",
  ];
}

function checkScaffold({ files }: CheckedProject): Failure[] {
  // `Object` turns null into an empty object, so a null from the parser doesn't throw here. The
  // four packages then count as unpinned and the build script as absent.
  const { scripts, dependencies, devDependencies } = Object(parseObject(websiteClonerFileText(files, "package.json")));
  const versions = { ...dependencies, ...devDependencies };
  // Exactly three plain numbers are required: "1.2.3" passes, while "^1.2.3" and "latest" don't. A
  // package that isn't listed is tested as the text "undefined" and fails too.
  const unpinned = ["next", "react", "react-dom", "typescript"].filter(
    (name) => !/^\d+\.\d+\.\d+$/.test(versions[name]),
  );
  return [
    !/output\s*:\s*["']export["']/.test(websiteClonerFileText(files, "next.config.mjs")) &&
      'next.config.mjs must set output to "export"',
    websiteClonerFilePathEndsWith(files, "next.config.ts") && "next.config.ts must not be generated",
    !/\bnext build\b/.test(scripts?.build) && 'package.json must have a build script that runs "next build"',
    listFailure("package.json must pin Next/React/TypeScript", unpinned),
  ];
}

function checkComponents({ files, summary }: CheckedProject): Failure[] {
  const modules = sourceModules(files);
  const imports = projectImports(modules);
  const rendered = renderedModules(modules, imports);
  // Plain .ts and .js helpers in this folder are left out, so they are never reported as
  // unreferenced components.
  const components = modules.filter(({ path }) => /^src\/components\/.+\.[jt]sx$/i.test(path));
  const sections = evidenceLabelsFromUnknown(summary?.pageTopology)
    .map(websiteClonerComponentNameForSection)
    .filter(Boolean)
    .map((name) => `src/components/${name}.tsx`);
  // Letter case is ignored so that a section file with other casing doesn't count as missing; a
  // wrongly cased import has a failure of its own below.
  const isSame = (left: string, right: string) => left.toLowerCase() === right.toLowerCase();
  const isSection = (path: string) => sections.some((section) => isSame(section, path));
  // These are the components that neither the page nor the layout reaches through imports in use.
  // A left-out Teas section is then reported against the page, a Spare component as unreferenced.
  // A section whose file is absent isn't among the components, so it appears in the missing list
  // instead.
  const unrendered = components.filter((component) => !rendered.has(component)).map(({ path }) => path);
  return [
    listFailure(
      "missing section component",
      sections.filter((section) => !components.some(({ path }) => isSame(section, path))),
    ),
    listFailure("src/app/page.tsx must render all evidenced sections", unrendered.filter(isSection)),
    listFailure(
      "unreferenced generated component",
      unrendered.filter((path) => !isSection(path)),
    ),
    listFailure(
      "import path casing mismatch",
      imports.flatMap(({ from, specifier, isExact }) => (isExact ? [] : `${specifier} in ${from.path}`)),
    ),
  ];
}

/** An element that nobody sees, and the text that directly follows its tag. */
const hiddenText =
  /<\w[^<>]*(?:\shidden(?=[\s>=])|\bsr-only\b|\bvisually-hidden\b|display\s*:\s*["']?none)[^<>]*>([^<]*)/gi;

function checkHiddenTerms({ summary, appSource }: CheckedProject): Failure[] {
  const terms = evidenceLabelsFromUnknown(summary?.targetTerms);
  // Three terms in a label for screen readers pass, four make a strip, and so does code that
  // prints targetTerms itself. The comparison is case-sensitive, unlike the gate's search for
  // labels.
  const isStrip = (text: string) => /targetTerms/.test(text) || terms.filter((term) => text.includes(term)).length >= 4;
  return [
    [...appSource.matchAll(hiddenText)].some(([, text]) => isStrip(text!)) &&
      "hidden target-term strip: show these texts or remove them",
  ];
}

function checkClassNames({ appSource, styleText }: CheckedProject): Failure[] {
  const used = jsxClassNames(appSource);
  const defined = new Set(cssClassSelectors(styleText));
  const unstyled = used.filter((name) => !defined.has(name));
  // A few names without rules are usual. Many mean that page and sheet were written apart.
  const isMismatch = unstyled.length >= 4 && unstyled.length > used.length / 4;
  // The same names are listed either way, but the phrase decides their weight: the first is a
  // failure category, the second a mere warning. 4 unstyled names of 12 are more than a quarter
  // and make a mismatch; 4 of 16 are not.
  return [listFailure(isMismatch ? "JSX/CSS class mismatch" : "class names without a selector", unstyled)];
}

function checkAssets({ summary, renderCode, dataText, appSource, styleText }: CheckedProject): Failure[] {
  const needles = evidenceAssetNeedlesFromSummary(summary).map((needle) => publicPathOf(needle).toLowerCase());
  // Without needles this is true, but the failure built from the empty list is then false, so
  // nothing is reported.
  const namesNone = !needles.some((needle) => renderCode.includes(needle) || dataText.includes(needle));
  // This list is split in two below, so an unused icon or font is not reported as an asset that
  // must be referenced.
  const unused = copiedLocalAssetFailuresFromSummary(summary, renderCode, dataText);
  // A page is faithful without the site's icons and spare font formats.
  const isOptional = (path: string) => /^\/(?:seo|fonts)\//.test(path) || isSmallIcon(path);
  // Where icons and fonts are the sole copied assets, the check for core assets is skipped.
  const hasCoreAssets = copiedLocalAssetsFromSummary(summary).some(({ publicPath }) => !isOptional(publicPath));
  return [
    hasCoreAssets && namesNone && listFailure("core evidence assets not referenced", needles),
    listFailure(
      "copied local assets must be referenced",
      unused.filter((path) => !isOptional(path)),
    ),
    listFailure("unused icons and fonts", unused.filter(isOptional)),
    copiedLocalImageUtilizationFailureFromSummary(summary, renderCode, dataText),
    listFailure(
      "stateful asset variants must not be rendered as ordinary content",
      statefulVariantAssetFailuresFromSummary(summary, appSource, styleText, dataText),
    ),
    heroVideoFailureFromSummary(summary, renderCode, dataText),
    siteDataSectionsConsumptionFailure(summary, renderCode, dataText),
  ];
}
