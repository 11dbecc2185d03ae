/*
 * Holds the texts of the library's screens in Chinese and English, and hands them out through one
 * function that takes a key and, where needed, values for the places in braces.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * A name in braces must be the same in both languages and in the call: matches with a count of 11
 * gives "11 works". The reasons under offline are parts of a sentence, set into offline.title, so
 * the English ones start small and have no full stop. The 4 in tasksFull is written out and has to
 * follow the limit on tasks if that changes. Tests compare some of the Chinese texts word for
 * word, among them matches, unreadable and tasksFull.
 */
export const t = defineTexts({
  tabs: { "zh-CN": "灵感库内容", "en-US": "Library contents" },
  image: { "zh-CN": "图片", "en-US": "Images" },
  video: { "zh-CN": "视频", "en-US": "Videos" },
  characters: { "zh-CN": "角色库", "en-US": "Characters" },
  favorites: { "zh-CN": "我的收藏", "en-US": "Favourites" },
  searchHint: { "zh-CN": "搜索作品、作者或模型", "en-US": "Search works, authors or models" },
  search: { "zh-CN": "搜索", "en-US": "Search" },
  filters: { "zh-CN": "筛选", "en-US": "Filters" },

  offline: { "zh-CN": "离线库", "en-US": "Offline library" },
  "offline.title": { "zh-CN": "当前使用离线库：{reason}。", "en-US": "Showing the offline library: {reason}." },
  "offline.timeout": { "zh-CN": "远端请求超时", "en-US": "the online library took too long" },
  "offline.network": { "zh-CN": "网络连接失败", "en-US": "the online library can't be reached" },
  "offline.other": { "zh-CN": "远端加载失败", "en-US": "the online library couldn't be loaded" },
  "offline.none": { "zh-CN": "联网获取更多灵感库", "en-US": "more is available online" },

  quoted: { "zh-CN": "“{query}”", "en-US": "“{query}”" },
  latestVideos: { "zh-CN": "最新短片", "en-US": "Latest films" },
  imageIdeas: { "zh-CN": "生图灵感", "en-US": "Ideas for images" },
  forYou: { "zh-CN": "为你推荐", "en-US": "For you" },
  featured: { "zh-CN": "精选内容", "en-US": "Featured" },
  matches: { "zh-CN": "{count} 个作品", "en-US": "{count} works" },
  useQuery: { "zh-CN": "以此创作图片", "en-US": "Create an image from this" },
  reset: { "zh-CN": "清除筛选", "en-US": "Clear filters" },
  reading: { "zh-CN": "正在载入灵感…", "en-US": "Loading ideas…" },
  unreadable: { "zh-CN": "灵感数据暂时无法读取", "en-US": "The library can't be read right now" },
  retry: { "zh-CN": "重新读取", "en-US": "Try again" },
  noMatch: { "zh-CN": "没有找到匹配的作品", "en-US": "No works match" },
  "noMatch.text": {
    "zh-CN": "换个关键词，或清除筛选后再看。",
    "en-US": "Try other words, or clear the filters.",
  },
  scrolling: { "zh-CN": "灵感库滚动导航", "en-US": "Scroll the library" },
  toTop: { "zh-CN": "回到顶部", "en-US": "Back to the top" },
  nextPage: { "zh-CN": "翻下一页", "en-US": "Next page" },

  view: { "zh-CN": "查看 {title}", "en-US": "Show {title}" },
  remix: { "zh-CN": "二次创作", "en-US": "Remix" },
  readingPrompt: { "zh-CN": "载入 Prompt...", "en-US": "Loading the prompt…" },
  source: { "zh-CN": "来源 ↗", "en-US": "Source ↗" },
  openSource: { "zh-CN": "打开来源页面", "en-US": "Open the source page" },
  interactions: { "zh-CN": "{count} 次互动", "en-US": "{count} interactions" },
  closePreview: { "zh-CN": "关闭预览", "en-US": "Close the preview" },

  promptFailed: { "zh-CN": "Prompt 载入失败，请重试。", "en-US": "The prompt couldn't be loaded. Please try again." },
  videoRefused: {
    "zh-CN": "该视频案例暂时无法进入创作。",
    "en-US": "This video can't be taken into the video studio right now.",
  },
  tasksFull: { "zh-CN": "最多保留 4 个待处理任务", "en-US": "There can be at most 4 pending tasks" },
});
