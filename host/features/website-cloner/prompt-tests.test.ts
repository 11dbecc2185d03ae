import { expect, test } from "vitest";
import { isWebsiteClonerPrompt } from "./prompt-tests.ts";

test.for([
  "复刻 https://tea.example",
  "复刻https://tea.example/en",
  "克隆 https://tea.example",
  "帮我克隆一下 tea.example 这个官网",
  "把这个网页照原样复刻下来 https://tea.example/",
  "把 https://tea.example 克隆下来，换成蓝色",
  "请把https://tea.example一比一还原成我自己的网站",
  "1:1 复刻这个页面：https://tea.example/menu",
  "我想复刻的网站是 https://tea.example",
  "能不能帮我仿一个 https://tea.example 这样的网站？",
  "仿照 https://tea.example 给我做一个网站",
  "照着 https://tea.example 做个网站，做完看看效果怎么样",
  "做一个和 https://tea.example 一模一样的网站",
  "复制这个网站 https://tea.example",
  "https://tea.example 把这个页面完整抄下来",
  "clone https://tea.example",
  "Clone https://tea.example/site into this folder",
  "Clone the website https://tea.example/en, but in blue",
  "Can you clone tea.example for me?",
  "please clone this: https://tea.example",
  "I'd like you to replicate the landing page at https://tea.example",
  "Copy this website: https://tea.example",
  "Make an exact copy of https://tea.example",
  "Recreate the home page of https://tea.example",
  "Rebuild https://tea.example as a static site",
  "Reproduce the tea shop's website https://tea.example",
  "Build me a website that looks exactly like https://tea.example",
  "create a page identical to https://tea.example/menu",
  "https://tea.example - clone this site",
  "make a clone of https://tea.example",
  "$website-cloner",
])("%s asks for a clone", (prompt) => {
  expect(isWebsiteClonerPrompt(prompt)).toBe(true);
});

test.for([
  "/doc-process 复刻 https://tea.example 网站",
  "如何复刻 https://tea.example 这个网站？",
  "复刻 https://tea.example 这个网站合法吗？",
  "复刻一个茶叶网站",
  "仿照 index.html 再做一个网站",
  "不要复刻 https://tea.example，只总结一下这个网站",
  "把刚才复刻的 https://tea.example 页面标题改大",
  "复制 https://tea.example 这个网页里的第二段文字",
  "把 https://tea.example 首页的标题复制下来",
  "按 https://kitchen.example/soup 的做法复刻这道菜",
  "用 https://tea.example/me.mp3 克隆我的声音",
  "总结 https://tea.example 这个网站",
  "clone https://github.com/tea/shop and build the site",
  "git clone https://tea.example/shop",
  "clone the repo at https://code.tea.example/shop",
  "Copy the pricing table from the website https://tea.example into a spreadsheet",
  "Replicate the results of https://journal.example/paper-12",
  "How do I clone the site https://tea.example?",
  "The clone of https://tea.example has no footer. Fix the page.",
  "I like the website https://tea.example. Make a presentation about tea.",
])("%s means something else", (prompt) => {
  expect(isWebsiteClonerPrompt(prompt)).toBe(false);
});
