/**
 * Recognizes labels made up only of utility classes. The string pieces are assembled once into a
 * single anchored pattern, family by family, and the function tests each word of a label against
 * it. Pieces with bare alternatives must stay inside a group where they are used, or their bars
 * would split the whole pattern.
 */
const variant =
  "(?:sm|md|lg|xl|2xl|print|portrait|landscape|dark|rtl|ltr|hover|focus|focus-visible|focus-within|active|disabled|visited|group-hover|peer-checked):";
/**
 * Allows whole and half steps: "4" and "2.5" fit, "2.25" doesn't.
 */
const number = String.raw`\d+(?:\.5)?`;
const length = `px|auto|full|screen(?:-(?:sm|md|lg|xl|2xl))?|min|max|fit|prose|xs|sm|md|lg|[2-7]?xl|[sld]v[wh]|${number}`;
const spread = "start|end|center|between|around|evenly";

/** Each family with the values that may follow its hyphen. */
const families = [
  [
    "(?:min-|max-)?[wh]|size|[mp][trblxyse]?|(?:gap|inset)(?:-[xy])?|top|right|bottom|left|start|end|translate-[xy]",
    length,
  ],
  ["space-[xy]", `reverse|px|${number}`],
  ["grid-(?:cols|rows)", String.raw`none|subgrid|\d+`],
  ["grid-flow", "row|col|dense|row-dense|col-dense"],
  ["(?:col|row)-span", String.raw`full|\d+`],
  ["(?:col|row)-(?:start|end)|z", String.raw`auto|\d+`],
  ["rotate", "0|1|2|3|6|12|45|90|180"],
  ["scale(?:-[xy])?", "0|50|75|90|95|100|105|110|125|150|200"],
  ["skew-[xy]", "0|1|2|3|6|12"],
  ["origin", "center|left|right|(?:top|bottom)(?:-left|-right)?"],
  ["transform", "gpu|cpu|none|fill|stroke|view"],
  ["opacity", "[1-9]?[05]|100"],
  ["overflow(?:-[xy])?", "auto|hidden|clip|visible|scroll"],
  ["text", "left|center|right|justify|start|end|wrap|nowrap|balance|pretty|ellipsis|clip"],
  ["rounded", "none|sm|md|lg|[23]?xl|full"],
  ["items", "start|end|center|baseline|stretch"],
  ["justify", `normal|${spread}|stretch`],
  ["content", `normal|${spread}|baseline|stretch`],
  ["self", "auto|start|end|center|stretch|baseline"],
  ["place-(?:content|items|self)", `auto|${spread}|baseline|stretch`],
  ["font", "sans|serif|mono|thin|extralight|light|normal|medium|semibold|bold|extrabold|black"],
  ["shadow", "none|sm|md|lg|2?xl|inner"],
  ["flex", "(?:row|col|wrap)(?:-reverse)?|nowrap|1|auto|initial|none"],
  ["order", String.raw`first|last|none|\d+`],
  ["basis", `px|auto|full|${number}`],
  ["grow|shrink", "0"],
  ["object", "contain|cover|fill|none|scale-down|bottom|center|top|(?:left|right)(?:-bottom|-top)?"],
  ["aspect", "auto|square|video"],
];
/**
 * These stand without a value. Some, such as "rounded", are also families above, because they
 * occur in both forms.
 */
const bare = "rounded|shadow|grow|shrink|static|fixed|sticky|visible|invisible|sr-only|truncate";

const utilities = [...families.map(([family, values]) => `(?:${family})-(?:${values})`), bare];
/**
 * In "md:py-24" the variant is "md:", the family "py" and the value "24". Variants may repeat, as
 * in "dark:hover:", and a minus may precede the family, as in "-mt-4". The anchors make
 * "text-hero" fail, since "hero" is no value of its family.
 */
const utilityClass = new RegExp(`^(?:${variant})*-?(?:${utilities.join("|")})$`, "i");

/** True for a label such as "w-full md:py-24", which says how a block looks and not what it is. */
export function isUtilityClassLabel(label: string): boolean {
  // One other word is enough for false, so "hero w-full" still counts as a name. An empty label
  // splits into one empty word, which doesn't match, and gives false too.
  return label
    .trim()
    .split(/\s+/)
    .every((token) => utilityClass.test(token));
}
