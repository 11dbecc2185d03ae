import { DOCUMENTATION_PAGES, type DocumentationPageKey } from "../../shared/window/documentation-pages.ts";
import { currentLanguage } from "./texts.ts";

const englishTitles: Readonly<Record<DocumentationPageKey, string>> = {
  overview: "Getting started",
  threads: "Chats and workspaces",
  permissions: "Approvals and security",
  models: "Models and account",
  skills: "Skills and experts",
  knowledge: "Knowledge base",
  htmlStudio: "Editing web pages",
  imageToUi: "Web pages from screenshots",
  publishing: "Publishing to Cloudflare",
  creative: "Game assets and 3D models",
  pictures: "Generating pictures",
  studios: "The image and video studios",
  drama: "Short dramas",
  clip: "Animated clips",
  agenda: "Agenda",
  fieldSales: "Field sales",
  meetings: "Meeting assistant",
  projects: "Site clones and game demos",
  connectors: "Connectors",
  wecom: "WeCom",
  vidora: "What pictures and videos cost",
  faq: "Common questions",
  changelog: "Changelog",
};

export const documentationTitle = (page: DocumentationPageKey): string =>
  currentLanguage() === "en-US" ? englishTitles[page] : DOCUMENTATION_PAGES[page].title;
