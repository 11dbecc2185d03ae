import { isUtilityClassLabel } from "./utility-classes.ts";

export const downloadWords = /download|app store|google play|下载|下載/i;

const genericNames = new Set(
  "div span section article aside main body html container container-fluid wrapper wrap inner content row col block page root app next".split(
    " ",
  ),
);

/** Such a name says nothing about content, and never becomes a section. */
export const isGenericSectionName = (name: string): boolean => genericNames.has(name);

const knownSections: [RegExp, string][] = [
  [/header|nav|menu/i, "header"],
  [/plan|pricing|membership|subscription|package|tier|方案|套餐|价格|定价|會員|会员/i, "plans"],
  [downloadWords, "download"],
  [/footer|support|contact/i, "footer"],
  [/hero|home|headline|banner|masthead|首頁|首页|首屏/i, "hero"],
];

/** `index` is the section's position, from 0. */
export function canonicalWebsiteClonerSectionName(label: string, index: number): string {
  const numbered = `section-${index + 1}`;
  if (isUtilityClassLabel(label)) return numbered;
  const known = knownSections.find(([words]) => words.test(label))?.[1];
  if (known) return known;
  if (index === 0) return "home";
  const slug = (label.toLowerCase().match(/[a-z0-9]+/g) ?? []).slice(0, 4).join("-").slice(0, 48);
  // The name becomes a component's, which can't start with a digit.
  return /^[a-z]/.test(slug) ? slug : numbered;
}

const fixedComponents = new Map([
  ["header", "Header"],
  ["hero", "HeroSection"],
  ["home", "HeroSection"],
  ["plans", "PlansSection"],
  ["pricing", "PlansSection"],
  ["download", "DownloadSection"],
  ["footer", "Footer"],
]);

/** Empty for a section that gets no component. */
export function websiteClonerComponentNameForSection(section: string): string {
  const name = section.trim().toLowerCase();
  const words = name.match(/[a-z0-9]+/g);
  if (!words || isGenericSectionName(name)) return "";
  return fixedComponents.get(name) ?? `${words.map((word) => word[0]!.toUpperCase() + word.slice(1)).join("")}Section`;
}
