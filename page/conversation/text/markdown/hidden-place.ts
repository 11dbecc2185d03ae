import { words } from "../../../../shared/text/words.ts";

const anyOf = (list: string): string => words(list).join("|");

/** Only an address ends in one of these. Some are kept for examples. */
const endings = anyOf(`
  com net org edu gov mil biz app dev xyz site online website shop club vip wang ltd bank finance money cloud blog wiki
  tech asia mobi example test invalid onion lan xn--[a-z0-9-]+ (?:com?|net|org|gov|edu|ac)\\.[a-z]{2}
  ae ai ar au be bg br ca ch cl cn co cz de dk ee eg es eu fi fm fr gr hk hr hu icu ie il io jp ke kr kw kz lt lu lv ma me
  mo mx ng nl no nu nz pe ph pk pl pt qa ro ru sa se sg si sk th tr tv tw ua uk us vc vn za
`);
/** "bank.info" is an address, and "console.info" or "libc.so" is none. */
const wordEndings = anyOf(`
  ac am at by gg gl id im in info is it la link live ly my news page pro so space st store to top world
`);
/** What owns such a word in code. Before any other, as in "app.link", it ends an address. */
const codeOwners: Readonly<Record<string, string>> = {
  am: "makefile",
  at: "arr array datetime df list str string",
  id: `account app customer document element event item message node obj object order product project row session state
    task user`,
  in: "config configure makefile manifest requirements setup",
  info: "config console df lcov log logger logging message toast",
  io: "java",
  is: "object",
  store: "redux state",
  to: "expect gsap router",
  top: "offset rect scroll style window",
};
/** What such owners belong to, as in "this.logger.info". */
const codeRoots = anyOf("ctx data document element event props req res self state this window");
/** "main.cc" and "README.md" are no addresses, but "docs.rs/serde" is one. */
const doubtfulEndings = anyOf("as cc do md ml ps py rs sh tf");
const chineseEndings = anyOf("中国 中國 公司 网络 網絡 网址 集团 在线 商城 政务 香港 台湾 台灣");

const part = String.raw`[\p{L}\p{M}\p{N}_-]+`;
const latinEnding = String.raw`(?:${endings}|(?:${wordEndings})(?!\()|(?:${doubtfulEndings})(?=/))(?![._-]?[a-z\d])`;
/** But for "com.example.app" and ".env.example". */
const name = String.raw`(?!(?:com|org|env)\.)(?:${part}\.)+(?:${latinEnding}|(?:${chineseEndings})(?!\p{Script=Han}))`;
/** Within a sentence, four numbers that begin with a small one are a version. */
const number = String.raw`(?:[1-9]\d{1,2}|(?<=^\s*)\d(?=[\d.]+(?::|/|\s*$)))(?:\.\d{1,3}){3}(?!\.?\d)|\[[\da-f:.]+\]|localhost(?=:\d|/)`;
/** Anything is an address behind "https" or "www". */
const anyHost = String.raw`(?:(?<=//)|www\.)[\p{L}\p{N}_.:@[\]-]*[\p{L}\p{N}\]]`;
/** What follows the host belongs to it. */
const writtenAddress = new RegExp(
  String.raw`(?<![\p{L}\p{M}\p{N}_-]\.?)(?:(https?:)//)?(${name}|${number}|${anyHost})(:\d+)?(?:[/?#]\S*)?`,
  "giu",
);
/** As in ".NET", "Socket.IO", "It works.So we go", "1.公司" and "2.test". */
const noHost = /^(?!www\.|WWW\.).*\.(?:NET|IO|AI|(?!Com)\p{Lu}\p{Ll}+)$|^\d{1,2}\.(?!com$|cn$)[^.]+$/u;

const codeMembers = Object.entries(codeOwners).map(([member, owners]) => String.raw`(?:${anyOf(owners)})\.${member}`);
const codeName = new RegExp(
  String.raw`^(?:(?:${codeRoots})\.)*(?:${codeMembers.join("|")}|(?:this|self)\.(?:${wordEndings}))$|^lib[^/]*\.(?:so|la)$`,
  "i",
);

/** Without a width, or with hardly any. */
const unseen = /[\p{Default_Ignorable_Code_Point}\p{Cf}\u2006-\u200a\u202f\u205f]/gu;
const signs = /\p{No}|[™℠]/gu;
const marks = /[\u0300-\u036f\u20d0-\u20ff]/g;
/** Each before the character for which a reader takes it. */
const lookalikes = new Map(
  words(`
    аa вb сc ԁd еe һh нh іi ӏl јj кk мm оo рp ԛq ѕs тt ԝw хx уy αa ϲc ιi νv οo ρp ıi
    ᴀa ʙb ᴄc ᴅd ᴇe ɢg ʜh ɪi ᴊj ᴋk ʟl ᴍm ɴn ᴏo ᴘp ʀr ᴛt ᴜu ᴠv ᴡw ʏy ᴢz
    ·. ‧. ∙. ⋅. •. ・. ۔. ꓸ. ⁄/ ∕/ ⧸/ \\/ ∶: ꞉: ‐-
  `).map(([seen = "", read = ""]) => [seen, read]),
);
/** Browsers take it for a dot, but it mostly ends a sentence. */
const chineseStop = new RegExp(`。(?=[a-z\\d]|${chineseEndings})`, "gi");
/** Behind one of these, words can be shown from their end. */
const turnsAround = /[\u202b\u202e\u2067]/;

const ownNames = new Set(["localhost", "127.0.0.1", "[::1]"]);

/** The host to which a link leads when its words hold the address of another one. */
export function placeHiddenBy(label: string, address: string): string | undefined {
  const link = new URL(address);
  return turnsAround.test(label) ||
    [...asRead(label).matchAll(writtenAddress)].some((written) => isOther(written, link))
    ? link.host
    : undefined;
}

const asRead = (label: string): string =>
  label
    .replace(unseen, "")
    .replace(signs, " ")
    .normalize("NFKC")
    .replace(marks, "")
    .replace(/[^\P{L}\p{Script=Han}]+|[\P{ASCII}\\]/gu, withoutDisguise)
    .replace(chineseStop, ".");

/** A word with a letter that looks like no other, such as "почта", is what it seems. */
function withoutDisguise(word: string): string {
  const read = word.replace(/./gsu, (seen) => lookalikes.get(seen.toLowerCase()) ?? seen);
  return /\P{ASCII}/u.test(read) ? word : read;
}

function isOther([written, scheme, host = "", port = ""]: RegExpExecArray, link: URL): boolean {
  if (!scheme && (noHost.test(host) || codeName.test(written))) return false;
  // Chinese words and a list's numbers stand right before an address, or are a part of it.
  const readings = [host, host.replace(/^(?:\p{Script=Han}+|\d+\.(?=.*\.))/u, "")].flatMap(
    (reading) => URL.parse(`${scheme ?? link.protocol}//${reading}${port}`) ?? [],
  );
  return readings.length > 0 && !readings.some((told) => isSameSite(told, link));
}

function isSameSite(told: URL, { hostname, port }: URL): boolean {
  if (told.port && told.port !== port) return false;
  const site = told.hostname.replace(/^www\./, "");
  return hostname === site || hostname.endsWith(`.${site}`) || (ownNames.has(site) && ownNames.has(hostname));
}
