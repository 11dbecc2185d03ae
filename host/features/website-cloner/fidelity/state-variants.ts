// A picture that the site shows only on hover must not become a card of its own.
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import {
  type CopiedAsset,
  copiedLocalAssetsFromSummary,
  type EvidenceSummary,
  isStateVariant,
} from "./evidence-summary.ts";

type Variant = Pick<CopiedAsset, "publicPath" | "state">;

/** True if the path occurs, and `fits` the text before each occurrence. */
function everyOccurrence(text: string, path: string, fits: (before: string) => boolean): boolean {
  const found = [...text.matchAll(new RegExp(RegExp.escape(path), "gi"))];
  // Without the length check, `every` would accept a text that never names the path.
  return found.length > 0 && found.every(({ index }) => fits(text.slice(0, index)));
}

export function dataSourceAttachesStatefulVariantAsset(dataText: string, { publicPath, state }: Variant): boolean {
  // Once "-" and "_" are taken out of a key, "hoverImage", "hover-image" and plain "hover" fit the
  // state hover, while "cardImage" doesn't.
  const stateField = new RegExp(
    `^${RegExp.escape(state)}(?:image|src|asset|url|path|imageurl|imagepath|assetsrc)?$`,
    "i",
  );
  return everyOccurrence(dataText, publicPath, (before) => {
    // The pattern has to end where the path begins, so `{ hoverImage: "` yields hoverImage. In an
    // array the path follows a "[", no key is found, and the empty key fails the test below.
    const key = /(?:^|[,{]\s*)["']?([a-z][\w-]*)["']?\s*:\s*["'`]?$/i.exec(before.slice(-96))?.[1] ?? "";
    return stateField.test(key.replace(/[-_]/g, ""));
  });
}

const stateSelectors = new Map([
  ["hover", /:hover|\.(?:is-)?hover\b|\[data-state\s*=\s*["']?hover/i],
  ["active", /:active|\.(?:is-)?active\b|\[(?:data-state|aria-current|aria-selected)\s*=\s*["']?(?:active|true|page)/i],
]);
const hiddenSelector = /\.(?:is-)?hidden\b|\[(?:data-state|aria-hidden)\s*=\s*["']?(?:hidden|true)|\[hidden\]/i;

export function cssSourceAttachesStatefulVariantAsset(styleText: string, { publicPath, state }: Variant): boolean {
  return everyOccurrence(styleText, publicPath, (before) => {
    // For `.card:hover { background: url(` the cut at the last "{" leaves the selector, and
    // starting after the last "}" drops the rules before it. Without a "{" the head is empty and
    // no selector fits.
    const head = before.slice(0, Math.max(0, before.lastIndexOf("{")));
    // States other than hover and active are held against the hidden selectors.
    return (stateSelectors.get(state) ?? hiddenSelector).test(head.slice(head.lastIndexOf("}") + 1));
  });
}

export function statefulVariantAssetFailuresFromSummary(
  summary: EvidenceSummary,
  appSource: string,
  styleText: string,
  dataText: string,
): string[] {
  const misused = copiedLocalAssetsFromSummary(summary)
    .filter(isStateVariant)
    .filter((variant) => {
      // The text alone is lowered here, so publicPath must already be in lower case to be found.
      const isIn = (text: string) => text.toLowerCase().includes(variant.publicPath);
      // Any mention in component code counts as misuse. In data and styles a single loose
      // occurrence is enough, even beside one that is properly attached to its state.
      return (
        isIn(appSource) ||
        (isIn(dataText) && !dataSourceAttachesStatefulVariantAsset(dataText, variant)) ||
        (isIn(styleText) && !cssSourceAttachesStatefulVariantAsset(styleText, variant))
      );
    });
  return firstDistinct(
    misused.map(({ publicPath }) => publicPath),
    8,
  );
}
