// The tools that the model is offered. Their order and wording are the same in every turn, so that they stay cached.
import type { ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { ToolDefinition } from "../../providers/wire/provider-items.ts";
import { runCommandToolDescription } from "../fragments/run-command-description.ts";

type Properties = Record<string, object>;

export interface CatalogueTool extends ToolDefinition {
  /**
   * With additionalProperties false, a call that carries a member not listed here doesn't fit the
   * schema.
   */
  input_schema: { type: "object"; properties: Properties; required: string[]; additionalProperties: false };
}

/**
 * Builds a definition from two groups of members, and the group alone decides whether a member is
 * required. Moving one from optional to required is all it takes to change that; no second list
 * has to be kept in step.
 */
export function tool(
  name: string,
  description: string,
  required: Properties,
  optional: Properties = {},
): CatalogueTool {
  // A name must not stand in both groups: the optional schema would win, while the name would
  // still be listed as required.
  const properties = { ...required, ...optional };
  return {
    name,
    description,
    input_schema: { type: "object", properties, required: Object.keys(required), additionalProperties: false },
  };
}

/**
 * This and the next three build small JSON Schema pieces, so that a tool reads as names and
 * descriptions. The descriptions are part of what the model sees, so a change of wording changes
 * the tool.
 */
const text = (description: string) => ({ type: "string", description });
const texts = (description: string) => ({ type: "array", items: { type: "string" }, description });
const integer = (description: string) => ({ type: "integer", description });
/**
 * Takes no description, so the values have to speak for themselves or be explained by the tool.
 * With one value it allows just that constant, as for the operation of the video tool.
 */
const oneOf = (...values: string[]) => ({ type: "string", enum: values });

/**
 * One object shared by several tools, as are the two after it. A change here reaches each tool
 * that uses it, and the object must not be altered for one of them in place.
 */
const filePath = text("Absolute, or relative to the workspace.");
const searchRoot = text("The folder to search; the workspace by default.");
/**
 * The condition stands in words only. Both file-writing tools list this member as optional, so the
 * schema accepts a call without it.
 */
const evidenceRefs = texts(
  "The evidence_ref ids of this turn's reads that the content draws on. Required when the user attached or named another local file.",
);

/**
 * Has a name of its own because it is exported as well as listed among the file tools. Both uses
 * share one definition and can't drift apart.
 */
export const writeFileTool = tool(
  "write_file",
  "Create a file or replace it whole, in the encoding and with the line ends that it had; missing folders are created. Several write_file and edit_file calls in one reply are approved together.",
  { path: filePath, content: text("The complete content, without a code fence.") },
  { evidence_refs: evidenceRefs },
);

/**
 * The place in this array is the place in the list sent to the model. read_file passes an empty
 * required group because either path or resource_ref will do: a plain list of required names can't
 * express that choice, so the description states it.
 */
const fileTools = [
  tool(
    "read_file",
    "Read a text file, or the text of a PDF, DOCX, XLSX or CSV document. Give path or resource_ref. A long file comes in pages, each of which says how to read on. In your answer, [resource:ID] stands for the path of a file that you read.",
    {},
    {
      path: filePath,
      resource_ref: text("The reference of a file from a search result or an attachment of this turn."),
      offset: integer("The line to start at, counted from 1."),
      limit: integer("The most lines to read."),
      column: integer("Where to start within the first line, when a page ended in the middle of it."),
    },
  ),
  tool("view_image", "Look at a local image file.", { path: filePath }),
  tool(
    "glob_search",
    "Find files by name, hidden and ignored ones included. Each result has a resource_ref for read_file.",
    { pattern: text("A glob such as **/*.{ts,tsx}.") },
    { path: searchRoot },
  ),
  tool(
    "grep_search",
    "Find files by content, PDF and Office documents included. Reports the first matching line of each file and a resource_ref for read_file, and names the documents that were not searched.",
    { pattern: text("A regular expression.") },
    { path: searchRoot, file_pattern: text("A glob that limits the files searched.") },
  ),
  writeFileTool,
  tool(
    "edit_file",
    "Replace a piece of text in an existing text file. Read the file first. Edits of one file in one reply apply in order.",
    {
      path: filePath,
      old_string: text("The text to replace, exactly as it stands. It must occur once unless replace_all is true."),
      new_string: text("The text to put in its place."),
    },
    { replace_all: { type: "boolean" }, evidence_refs: evidenceRefs },
  ),
];

/**
 * A function, because the description depends on the platform, while the other tools are built
 * once when the module loads. Only operation is required: "command" goes with the command member
 * and the four copy and move operations with the two paths, so each of these has to be optional in
 * the schema.
 */
const runCommand = (platform: NodeJS.Platform) =>
  tool(
    "run_command",
    runCommandToolDescription(platform),
    { operation: oneOf("command", "copy_file", "move_file", "copy_directory", "move_directory") },
    {
      command: text("The command line; it runs in the workspace."),
      source_path: text("What to copy or move."),
      destination_path: text("Its new path, or the folder to put it in. End the path of a new folder with a slash."),
      description: text(
        "What this does and why, in one sentence in the user's language. They read it when they are asked.",
      ),
    },
  );

/**
 * Limits such as 160 characters for a title or 1 to 20 hits are stated in the descriptions alone.
 * The schemas carry no length or range, so a value beyond them still fits the schema.
 */
const workbenchTools = [
  tool(
    "skills_read",
    "Read a skill listed in <skills_instructions>, or another file or folder of its package.",
    { skill: text("The skill's id.") },
    { path: text("Relative to the package; SKILL.md by default."), offset: integer("The line to start at, from 1.") },
  ),
  tool(
    "prepare_skill",
    "Prepare the draft of a skill that the user asked for. Nothing is installed until the user saves it.",
    {
      scope: oneOf("personal", "workspace"),
      markdown: text("The whole SKILL.md, with name and description in its front matter."),
    },
    { replaceSkillId: text("The skill that the draft updates.") },
  ),
  tool(
    "propose_memory",
    "Remember a fact, decision or preference for all later tasks in this workspace, as when the user says “记住” or “remember”. The user confirms it.",
    {
      title: text("A short title on one line."),
      summary: text("What to remember, on one line."),
      key: text("The name of the fact, such as package_manager."),
      value: text("The value of the fact."),
    },
  ),
  tool(
    "content_review",
    "Publish a document for the user to review, edit and confirm before you go on. Calling it again replaces the document.",
    { title: text("Up to 160 characters."), content: text("The complete Markdown.") },
  ),
  tool(
    "kb_search",
    "Search the user's knowledge base.",
    { query: text("What to look for.") },
    { limit: integer("1 to 20 hits; 5 by default.") },
  ),
  tool(
    "kb_propose_write",
    "Propose a change to the user's knowledge base, when they ask you to save something there. Later tasks don't see it unless they search.",
    { article_id: text("The article's path in the knowledge base, without extension."), content: text("Markdown.") },
    {
      title: text("The article's title."),
      mode: oneOf("append", "replace"),
      heading: text("The heading to append under."),
      tags: texts("The article's tags."),
    },
  ),
  tool(
    "image_gen",
    "Generate an image, or edit one of this chat, when the user asks for a picture. One call for each image.",
    { prompt: text("A full description of the image.") },
    {
      edit: {
        type: "boolean",
        description:
          "True changes the attached picture or else the chat's newest, false makes a new one that has nothing of it.",
      },
      size: text("Width and height, such as 1024x1024."),
      filename: text("The name to save it under."),
    },
  ),
];

/**
 * Left out as a group when network search is suppressed, so reading a known address and creating a
 * document go along with searching. Put a tool here only if it may vanish in such a turn.
 */
const networkTools = [
  tool("search_web", "Search the web. Fetch a result before you rely on it.", { query: text("The search terms.") }),
  tool("fetch_url", "Read a public web page as text. For a server on this machine use curl in run_command.", {
    url: text("An HTTP or HTTPS address."),
  }),
  tool(
    "feishu_source",
    "Search the user's Feishu documents, or fetch one that a search has found or whose link the user has given. Only when the user has named Feishu.",
    { operation: oneOf("search", "fetch") },
    {
      query: text("For a search; up to 30 characters."),
      url: text("For a fetch."),
      page_size: integer("1 to 20; 15 by default."),
      page_token: text("Continues an earlier search, or a document whose answer had a nextPageToken."),
    },
  ),
  tool("feishu_doc_create", "Create a Feishu document, when the user asks for one.", {
    title: text("Up to 200 characters."),
    body: text("The literal text, up to 64000 characters."),
  }),
];

/**
 * The type is passed in because the confirmed members differ: strings, an object, an array and a
 * number share this one description.
 */
const asConfirmed = (type: string) => ({ type, description: "As in the confirmed request." });

/**
 * Turns { role: "string" } into an object schema whose property role has the type string. It sets
 * neither required nor additionalProperties, so such a nested object may be partial or have
 * further members, unlike the top level of a tool.
 */
const recordOf = (types: Record<string, string>) => ({
  type: "object",
  properties: Object.fromEntries(Object.entries(types).map(([name, type]) => [name, { type }])),
});

/**
 * Only compositionSource is in the required group, so the model needn't copy hashes or ids out of
 * the request. attachmentBindings spreads the common array piece and adds items, which describes
 * each element.
 */
const renderVideo = tool(
  "video_corvanta_render",
  "Render the video that the user confirmed, as a 1920x1080 MP4 in the workspace. Call it once. Only compositionSource is needed: every member that you leave out is taken from the confirmed request, and one that differs from it is refused.",
  { compositionSource: text("The whole TSX module that exports Scene, without a code fence.") },
  {
    operation: oneOf("render"),
    taskId: asConfirmed("string"),
    selectedStyle: recordOf({ styleKey: "string", envelopeVersion: "integer", recommendationProjectionHash: "string" }),
    recipeHash: asConfirmed("string"),
    frozenEnvelopeHash: asConfirmed("string"),
    props: asConfirmed("object"),
    attachmentBindings: { ...asConfirmed("array"), items: recordOf({ role: "string", attachmentId: "string" }) },
    durationSeconds: asConfirmed("number"),
    generationConsent: oneOf("confirmed"),
  },
);

/**
 * An absent or null policy gives the ordinary list: network tools are in and the video tool is
 * out. Connector tools follow the network tools and are withheld together with them, whatever the
 * caller passes.
 */
export function getCorvantaToolDefinitions(
  platform: NodeJS.Platform = hostPlatform(),
  policy?: Pick<ToolPolicyContext, "suppressNetworkSearch" | "videoCorvantaRenderAuthority"> | null,
  /** Of the connectors that this machine has a client for. */
  connectorTools: readonly CatalogueTool[] = [],
): CatalogueTool[] {
  // The groups that are there in every turn come first and the conditional ones last, so a change
  // of policy leaves the beginning of the list as it was. Six file tools, run_command and seven
  // workbench tools make 14; the four network tools bring the default to 18. With search
  // suppressed and rendering allowed it is 14 + 1 = 15.
  return [
    ...fileTools,
    runCommand(platform),
    ...workbenchTools,
    ...(policy?.suppressNetworkSearch ? [] : [...networkTools, ...connectorTools]),
    ...(policy?.videoCorvantaRenderAuthority ? [renderVideo] : []),
  ];
}
