/** The plugins by whose switch a feature decides whether it may run. */
export const PLUGIN_IDS = {
  gameUiPanel: "plugin-game-ui-panel",
  promptCorvanta: "plugin-prompt-corvanta",
  htmlStudio: "plugin-html-studio",
  youtubeSearcher: "plugin-youtube-searcher",
  llmWiki: "plugin-doz-ariz",
  meetingAssistant: "plugin-meeting-assistant",
  biliCorvanta: "plugin-bili-corvanta",
  xhsCorvanta: "plugin-xhs-corvanta",
  fieldSales: "plugin-field-sales",
  phoneAgent: "plugin-phone-agent",
} as const;
