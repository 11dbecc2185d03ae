import type { ToolActionKind } from "./tool-action-result.ts";

/** The kind of action behind each of the model's tools, as far as the tool's name tells it. */
export const actionKindByTool: ReadonlyMap<string, ToolActionKind> = new Map([
  ["read_file", "read"],
  ["view_image", "read"],
  ["skills_read", "read"],
  ["prepare_skill", "dependency"],
  ["write_file", "write"],
  ["feishu_doc_create", "write"],
  ["wecom_write", "write"],
  ["kb_propose_write", "write"],
  ["edit_file", "edit"],
  ["run_command", "shell"],
  ["grep_search", "search"],
  ["glob_search", "search"],
  ["search_web", "search"],
  ["kb_search", "search"],
  ["fetch_url", "fetch"],
  ["feishu_source", "fetch"],
  ["wecom_read", "fetch"],
  ["image_gen", "artifact"],
]);
