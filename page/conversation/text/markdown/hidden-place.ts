import { words } from "../../../../shared/text/words.ts";

/** Also the names that are kept for examples and for home networks. */
const endings = words(`
  com net org edu gov mil int info biz pro app dev xyz top site online website shop store club vip tech cloud space blog
  wiki live news world fun art icu link host bank finance money ltd group wang asia mobi eu example test invalid local
  internal lan home onion xn--[a-z0-9-]+ 中国 中國 公司 网络 網絡 网址 集团 在线 商城 政务 香港 台湾 台灣 рф
`).join("|");
/** "deploy.sh" is a file, "get.sh/deploy" an address. */
const fileEndings = words("cs db ex fs go gz hs jl js kt md py rb rs sh tf ts vb xz").join("|");
const part = String.raw`[\p{L}\p{M}\p{N}_-]+`;
const name = String.raw`(?:${part}\.)+(?:${endings}|(?!(?:${fileEndings})(?!/))[a-z]{2})(?!\.?[a-z\d_-])`;
const numbers = String.raw`\d{1,3}(?:\.\d{1,3}){3}(?!\.?\d)|localhost(?=:\d)`;
/** With "https" before it anything is an address. What follows the host belongs to it. */
const writtenAddress = new RegExp(
  String.raw`(?<![\p{L}\p{M}\p{N}_-]\.?)(?:(?:https?://)?(${name}|${numbers})|https?://([^\s/\\?#]+))(:\d+)?(?:[/?#]\S*)?`,
  "giu",
);

/** Browsers read the first three as dots, and readers all of them. The Chinese full stop also ends sentences. */
const dots = /[．｡。](?=[a-z\d]|中国|中國|公司|网络|網絡)|[․ꓸ]/gi;
/** Characters without a width, or with hardly any, would keep the words from being read as an address. */
const unseen = /[\p{Default_Ignorable_Code_Point}\p{Cf}\u2006-\u200A\u202F\u205F]/gu;

const ownNames = new Set(["localhost", "127.0.0.1", "[::1]"]);

/** The host to which a link leads when its words hold the address of another one. */
export function placeHiddenBy(label: string, address: string): string | undefined {
  const link = new URL(address);
  const text = label.replace(unseen, "").replace(dots, ".");
  const isOther = ([, named, other, port = ""]: RegExpExecArray): boolean => {
    const host = named ?? other!;
    // Chinese words stand right before an address, or are a part of it.
    const readings = [host, host.replace(/^\p{Script=Han}+/u, "")].flatMap(
      (reading) => URL.parse(`${link.protocol}//${reading}${port}`) ?? [],
    );
    return readings.length > 0 && !readings.some((told) => isSameSite(told, link, port !== ""));
  };
  return [...text.matchAll(writtenAddress)].some(isOther) ? link.host : undefined;
}

function isSameSite(told: URL, { hostname, port }: URL, isPortTold: boolean): boolean {
  if (isPortTold && told.port !== port) return false;
  const site = told.hostname.replace(/^www\./, "");
  return hostname === site || hostname.endsWith(`.${site}`) || (ownNames.has(site) && ownNames.has(hostname));
}
