// The pages of the practice partner: complete in every stack, made of the phrases of the description and the measured
// colours of a screenshot, without being a model's work.
import { LIBRARY_FILES } from "../../shared/image-to-ui/library-files.ts";
import { IMAGE_TO_UI_STACKS, type ImageToUiStack } from "../../shared/image-to-ui/stacks.ts";

export interface PracticeBrief {
  stack: ImageToUiStack;
  prompt: string;
  /** As "#rrggbb", the commonest first. */
  colours: string[];
  /** Paths of prepared pictures. */
  pictures: string[];
}

/**
 * The React and Vue pages receive entries as JSON and read these very names in their markup, so
 * renaming a member means changing those templates too.
 */
interface Entry {
  title: string;
  note: string;
  isDone: boolean;
}

/**
 * The bodies of all stacks are built from this, so they differ in markup and not in what they say.
 */
interface Content {
  title: string;
  lead: string;
  entries: Entry[];
  words: Record<"all" | "open" | "done" | "toggle" | "practice", string>;
  pictures: string[];
}

/**
 * Each language needs at least six defaults, because contentOf fills a short list up to six
 * entries from them.
 */
const texts = {
  chinese: {
    title: "今日工作台",
    lead: "练习伙伴按你的描述搭好了这个页面。连接真实模型后，它会照截图逐处还原。",
    defaults: ["晨会纪要", "首页改版", "客户回访", "季度预算", "招聘面试", "版本发布"],
    notes: ["今天 10:30 · 李然", "本周五前 · 设计组", "3 位客户 · 王倩", "已有 4 条评论"],
    words: { all: "全部", open: "进行中", done: "已完成", toggle: "切换状态", practice: "练习" },
  },
  english: {
    title: "Today's desk",
    lead: "The practice partner has laid this page out from your description. A real model rebuilds a screenshot piece by piece.",
    defaults: ["Morning notes", "New home page", "Customer calls", "Quarterly budget", "Interviews", "Release"],
    notes: ["Today 10:30 · Ada", "Due Friday · Design", "3 customers · Noor", "4 comments"],
    words: { all: "All", open: "Open", done: "Done", toggle: "Change state", practice: "Practice" },
  },
};

/**
 * The head is put together in the same way for every stack, and its one style sheet fits them all
 * because their bodies share class names. Only the libraries and the body depend on the stack.
 */
export function practicePage(brief: PracticeBrief): string {
  const content = contentOf(brief);
  const { lang, words } = { lang: /\p{Script=Han}/u.test(content.title) ? "zh-CN" : "en", words: content.words };
  // Libraries load in the head, so that a classic script among them has run before the body's own
  // script asks for React or Vue.
  const head = `<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escaped(content.title)} · ${words.practice}</title>
${IMAGE_TO_UI_STACKS[brief.stack].libraries.map((name) => tagOf(LIBRARY_FILES[name])).join("\n")}
<style>
${styleOf(brief.colours)}
</style>`;
  return `<!doctype html>
<html lang="${lang}">
<head>
${head}
</head>
<body>
${bodies[brief.stack](content)}
</body>
</html>`;
}

/** An edit that answers a wish for a change: another accent if it names a colour, else one more entry. */
export function practiceEdit(page: string, change: string): string {
  const accent = colourIn(change);
  // The present declaration is copied out of the page, since the search half of an edit has to
  // match it to the letter. A page without one falls through to the new entry, even if the change
  // names a colour.
  const current = /--accent: [^;]+;/.exec(page)?.[0];
  if (accent && current) return edit(current, `--accent: ${accent};`);
  // A change without a phrase of two or more characters still needs a title, so its first 30
  // characters serve.
  const entry = {
    title: phrasesOf(change)[0] ?? change.slice(0, 30),
    note: texts.chinese.words.practice,
    isDone: false,
  };
  // The order matters. A Vue page has both the items array and a list with class "cards" in its
  // template, and a fixed card there would stand outside the data. The array therefore comes
  // first, then the list of a plain or Ionic page, then the body tag of any other page.
  const places: [anchor: RegExp, added: string][] = [
    [/^const items = \[$/m, `  ${JSON.stringify(entry)},`],
    [/^.*<(?:ul|ion-list) class="cards">$/m, cardOf(entry)],
    [
      /<body\b[^>]*>/i,
      `<p style="margin:0;padding:12px 20px;background:#fff7d6;color:#3d3000">${escaped(entry.title)}</p>`,
    ],
  ];
  for (const [anchor, added] of places) {
    const found = anchor.exec(page)?.[0];
    // The anchor is written back before the addition, so the next edit finds it again, and the
    // newest entry stands at the top.
    if (found) return edit(found, `${found}\n${added}`);
  }
  // Without even a body tag there is nothing to hold on to, and the caller gets the page itself
  // instead of an edit block.
  return page;
}

const edit = (search: string, replacement: string) =>
  `<<<<<<< SEARCH\n${search}\n=======\n${replacement}\n>>>>>>> REPLACE`;

function contentOf({ prompt, pictures }: PracticeBrief): Content {
  // English takes a Latin letter and no Chinese character. A mixed prompt gets the Chinese texts,
  // and so does an empty one.
  const isEnglish = /[a-z]/i.test(prompt) && !/\p{Script=Han}/u.test(prompt);
  const { title, lead, defaults, notes, words } = texts[isEnglish ? "english" : "chinese"];
  // The first phrase becomes the page's title, the others become entries.
  const [subject, ...phrases] = phrasesOf(prompt);
  // Between 6 and 12 entries, with the defaults filling the gap. Two phrases give those two and
  // four defaults, nine give nine, and fifteen are cut to twelve.
  const titles = [...phrases, ...defaults].slice(0, Math.max(6, Math.min(phrases.length, 12)));
  // Every third entry is done, so with at least six entries both the open and the done tab have
  // something to show. The notes start over when they run out: entry 4 gets the note of entry 0.
  const entries = titles.map((title, index) => ({
    title,
    note: notes[index % notes.length] ?? "",
    isDone: index % 3 === 2,
  }));
  return { title: subject ?? title, lead, entries, words, pictures };
}

const phrasesOf = (text: string): string[] =>
  text
    .split(/[，。；、：！？,.;:!?\n]+/)
    .map((phrase) => phrase.replace(/^(?:\s|[-#*]|以及|还有|and\s)+/i, "").trim())
    .filter((phrase) => phrase.length > 1)
    .map((phrase) => phrase.slice(0, 40));

/**
 * The order of the rows decides, not that of the words: "blue, then red" gives red. The hex
 * pattern stands first, so an exact colour beats a named one.
 */
const named: [RegExp, string][] = [
  [/#[0-9a-f]{6}\b/i, ""],
  [/红|\bred\b/i, "#c8372d"],
  [/橙|\borange\b/i, "#c2570c"],
  [/绿|\bgreen\b/i, "#1f7a4d"],
  [/蓝|\bblue\b/i, "#1f5fbf"],
  [/紫|\bpurple\b/i, "#6b46b8"],
  [/黑|\bblack\b/i, "#1d1d1f"],
];

function colourIn(text: string): string | undefined {
  // No pattern has the g flag, so test() leaves no position behind and exec() below finds the same
  // match again. If no row fits, both names are undefined and so is the result.
  const [form, colour] = named.find(([form]) => form.test(text)) ?? [];
  return colour || form?.exec(text)?.[0];
}

function styleOf(colours: string[]): string {
  const ground = colours[0] ?? "#f6f5f2";
  // The commonest colour is taken as the ground, and its lightness decides between white and dark
  // text. "#1d1d1f" has about 0.12 and counts as dark, "#f6f5f2" about 0.96 and counts as light.
  const isDark = lightness(ground) < 0.45;
  // toSorted leaves the caller's list in its order, and being stable it prefers the commoner of
  // two equally strong colours. The winner must still exceed 0.25 below: "#c8372d" has 0.61 and
  // stays, while a beige "#e8e0d0" has 0.09 and gives way to the blue.
  const accent = colours.toSorted((one, other) => saturation(other) - saturation(one))[0];
  const tone = isDark ? "#ffffff" : "#1c1c1a";
  // The remaining colours are mixed from ground and text in the browser, and rules refer to the
  // accent by its variable. One changed line thus recolours the page, and practiceEdit finds that
  // line by its exact spelling "--accent: ".
  return `:root {
  --ground: ${ground};
  --accent: ${accent && saturation(accent) > 0.25 ? accent : "#1f5fbf"};
  --text: ${tone};
  --muted: color-mix(in srgb, var(--text) 62%, var(--ground));
  --line: color-mix(in srgb, var(--text) 14%, var(--ground));
  --card: color-mix(in srgb, ${isDark ? "#ffffff 7%" : "#ffffff 70%"}, var(--ground));
}
* { box-sizing: border-box; }
body { margin: 0; background: var(--ground); color: var(--text); font: 15px/1.55 system-ui, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; }
.page { max-width: 1040px; margin: 0 auto; padding: 28px 20px 56px; }
.bar { display: flex; align-items: center; gap: 12px; padding-bottom: 20px; border-bottom: 1px solid var(--line); }
.bar b { font-size: 17px; }
.bar span { margin-left: auto; padding: 2px 10px; border: 1px solid var(--line); border-radius: 99px; color: var(--muted); font-size: 13px; }
.page h1 { margin: 36px 0 8px; font-size: clamp(26px, 4vw, 38px); font-weight: 650; line-height: 1.2; text-wrap: balance; }
.lead { max-width: 56ch; margin: 0 0 28px; color: var(--muted); }
.pictures { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 320px), 1fr)); gap: 16px; margin-bottom: 28px; }
.pictures img { display: block; width: 100%; height: clamp(180px, 32vw, 340px); object-fit: cover; border-radius: 12px; }
.tabs { display: flex; gap: 8px; margin-bottom: 16px; }
.tabs button { min-height: 40px; padding: 0 16px; border: 1px solid var(--line); border-radius: 99px; background: none; color: inherit; font: inherit; cursor: pointer; }
.tabs button[aria-pressed="true"] { border-color: var(--accent); background: var(--accent); color: #fff; }
.cards { display: grid; grid-template-columns: repeat(auto-fill, minmax(min(100%, 280px), 1fr)); gap: 12px; margin: 0; padding: 0; background: none; list-style: none; }
.card { display: flex; align-items: center; gap: 12px; padding: 16px; border: 1px solid var(--line); border-radius: 12px; background: var(--card); }
.card[hidden] { display: none; }
.card div { min-width: 0; }
.card strong { display: block; overflow-wrap: anywhere; }
.card small { color: var(--muted); font-size: 13px; }
.card button { flex: none; width: 24px; height: 24px; margin-left: auto; border: 2px solid var(--accent); border-radius: 50%; background: none; cursor: pointer; }
.card.done button { background: var(--accent); }
.card.done strong { color: var(--muted); text-decoration: line-through; }
button:focus-visible { outline: 3px solid color-mix(in srgb, var(--accent) 45%, transparent); outline-offset: 2px; }`;
}

function tagOf({ address, kind }: { address: string; kind: "script" | "module" | "style" }): string {
  if (kind === "style") return `<link rel="stylesheet" href="${address}">`;
  return `<script ${kind === "module" ? 'type="module" ' : ""}src="${address}"></script>`;
}

/**
 * Typed by stack, so a new stack doesn't compile until it has a body here. The first three share
 * their markup and differ in the libraries of the head.
 */
const bodies: Record<ImageToUiStack, (content: Content) => string> = {
  html_css: plain,
  html_tailwind: plain,
  bootstrap: plain,
  react_tailwind: react,
  vue_tailwind: vue,
  ionic_tailwind: ionic,
};

/**
 * The button has to stay a direct child of the list item, because the page's script toggles "done"
 * on the button's parent. practiceEdit inserts the same markup.
 */
const cardOf = ({ title, note, isDone }: Entry) =>
  `<li class="card${isDone ? " done" : ""}"><div><strong>${escaped(title)}</strong><small>${escaped(note)}</small></div><button type="button" aria-label="${escaped(title)}"></button></li>`;

const top = ({ title, words }: Content) =>
  `<header class="bar"><b>${escaped(title)}</b><span>${words.practice}</span></header>`;

/**
 * Exactly one tab starts as pressed. The page's script reads the current filter from that
 * attribute and keeps no other state.
 */
const tabs = ({ words }: Content) =>
  (["all", "open", "done"] as const)
    .map(
      (name) => `<button type="button" data-shows="${name}" aria-pressed="${name === "all"}">${words[name]}</button>`,
    )
    .join("");

const figures = ({ pictures }: Content) =>
  pictures.length > 0
    ? `<div class="pictures">${pictures.map((path) => `<img src="${path}" alt="">`).join("")}</div>\n`
    : "";

/**
 * One listener on the list serves all cards, those added by an edit included. Showing again after
 * each click makes a card leave the open tab as soon as it is done. Hiding relies on the style
 * rule for .card[hidden], since the cards' display: flex would otherwise override the attribute.
 */
const behaviour = `<script>
const tabs = document.querySelectorAll("[data-shows]");
const cards = document.querySelector(".cards");
function show() {
  const shown = document.querySelector("[aria-pressed=true]").dataset.shows;
  for (const card of cards.children) card.hidden = shown !== "all" && card.classList.contains("done") !== (shown === "done");
}
for (const tab of tabs) tab.addEventListener("click", () => {
  for (const other of tabs) other.setAttribute("aria-pressed", String(other === tab));
  show();
});
cards.addEventListener("click", (event) => {
  const button = event.target.closest("button");
  if (button) button.parentElement.classList.toggle("done");
  show();
});
</script>`;

function plain(content: Content): string {
  return `<div class="page">
${top(content)}
<main>
<h1>${escaped(content.title)}</h1>
<p class="lead">${escaped(content.lead)}</p>
${figures(content)}<div class="tabs">${tabs(content)}</div>
<ul class="cards">
${content.entries.map(cardOf).join("\n")}
</ul>
</main>
</div>
${behaviour}`;
}

/**
 * The toolbar carries the title here, so the plain page's header is cut out. That works because
 * top() gives the identical string for the same content.
 */
function ionic(content: Content): string {
  return `<ion-app>
<ion-header><ion-toolbar><ion-title>${escaped(content.title)}</ion-title></ion-toolbar></ion-header>
<ion-content style="--background: var(--ground); --color: var(--text)">
${plain(content).replace(top(content), "")}
</ion-content>
</ion-app>`;
}

/**
 * The opening line must stand alone exactly like this, as practiceEdit looks for it to add an
 * entry below. The comma after each entry lets another line be put in anywhere.
 */
const listOf = (entries: Entry[]) =>
  `const items = [\n${entries.map((entry) => `  ${JSON.stringify(entry)},`).join("\n")}\n];`;

const inScript = (value: unknown) => JSON.stringify(value).replaceAll("<", "\\u003c");

/**
 * Texts enter the JSX as string expressions in braces, so a brace or tag in a title stays text.
 * Toggling finds its entry by identity and replaces it with a copy, as React needs a new list to
 * draw again.
 */
function react({ title, lead, entries, words, pictures }: Content): string {
  return `<div id="root"></div>
<script type="text/babel">
const { useState } = React;
const words = ${inScript(words)};
const pictures = ${inScript(pictures)};
${listOf(entries)}

function Card({ item, onToggle }) {
  return (
    <li className={item.isDone ? "card done" : "card"}>
      <div><strong>{item.title}</strong><small>{item.note}</small></div>
      <button type="button" aria-label={item.title} onClick={onToggle} />
    </li>
  );
}

function App() {
  const [list, setList] = useState(items);
  const [shown, setShown] = useState("all");
  const toggle = (item) => setList(list.map((one) => (one === item ? { ...one, isDone: !one.isDone } : one)));
  const visible = list.filter((item) => shown === "all" || item.isDone === (shown === "done"));
  return (
    <div className="page">
      <header className="bar"><b>{${inScript(title)}}</b><span>{words.practice}</span></header>
      <h1>{${inScript(title)}}</h1>
      <p className="lead">{${inScript(lead)}}</p>
      {pictures.length > 0 && <div className="pictures">{pictures.map((path) => <img key={path} src={path} alt="" />)}</div>}
      <div className="tabs">
        {["all", "open", "done"].map((name) => (
          <button key={name} type="button" aria-pressed={shown === name} onClick={() => setShown(name)}>{words[name]}</button>
        ))}
      </div>
      <ul className="cards">{visible.map((item) => <Card key={item.title} item={item} onToggle={() => toggle(item)} />)}</ul>
    </div>
  );
}

ReactDOM.createRoot(document.getElementById("root")).render(<App />);
</script>`;
}

/**
 * Here a click changes the entry in place. ref() makes the list reactive in depth, so the computed
 * filter runs again without a new list. The backticks around the template are escaped because it
 * sits inside this function's own template string.
 */
function vue({ title, lead, entries, words, pictures }: Content): string {
  return `<div id="app"></div>
<script>
const { ref, computed } = Vue;
const texts = ${inScript({ title, lead, words })};
const pictures = ${inScript(pictures)};
${listOf(entries)}

const App = {
  setup() {
    const list = ref(items);
    const shown = ref("all");
    const visible = computed(() => list.value.filter((item) => shown.value === "all" || item.isDone === (shown.value === "done")));
    return { texts, pictures, shown, visible, names: ["all", "open", "done"] };
  },
  template: \`
    <div class="page">
      <header class="bar"><b>{{ texts.title }}</b><span>{{ texts.words.practice }}</span></header>
      <h1>{{ texts.title }}</h1>
      <p class="lead">{{ texts.lead }}</p>
      <div v-if="pictures.length" class="pictures"><img v-for="path in pictures" :key="path" :src="path" alt=""></div>
      <div class="tabs"><button v-for="name in names" :key="name" type="button" :aria-pressed="shown === name" @click="shown = name">{{ texts.words[name] }}</button></div>
      <ul class="cards">
        <li v-for="item in visible" :key="item.title" :class="['card', { done: item.isDone }]">
          <div><strong>{{ item.title }}</strong><small>{{ item.note }}</small></div>
          <button type="button" :aria-label="item.title" @click="item.isDone = !item.isDone"></button>
        </li>
      </ul>
    </div>\`,
};
Vue.createApp(App).mount("#app");
</script>`;
}

/**
 * A single pass, so the ampersands it writes aren't escaped again: "<" becomes "&#60;" and "&"
 * becomes "&#38;". Single quotes stay as they are, so attributes must use double ones.
 */
const escaped = (text: string) => text.replace(/[<>&"]/g, (character) => `&#${character.charCodeAt(0)};`);

/**
 * Needs the full "#rrggbb" form. "#c8372d" gives about 0.78, 0.22 and 0.18, whereas a short "#abc"
 * would leave the last channel NaN.
 */
const channels = (colour: string) => [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) / 255);

/**
 * The plain mean of the channels, without weighing them by how bright they look to the eye.
 */
const lightness = (colour: string) => channels(colour).reduce((sum, channel) => sum + channel, 0) / 3;

/**
 * The distance between the strongest and the weakest channel: 0 for any grey, 1 for pure red.
 * Unlike the saturation of HSL it isn't divided by lightness, so near-black and near-white tints
 * stay low.
 */
function saturation(colour: string): number {
  const all = channels(colour);
  return Math.max(...all) - Math.min(...all);
}
