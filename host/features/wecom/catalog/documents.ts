// Documents, smart pages, spreadsheets and smart sheets.
import { anyFilterBut, read, write } from "./operation-spec.ts";
import {
  argumentId,
  chartMembers,
  documentMemberList,
  flag,
  id,
  link,
  listOf,
  localFile,
  type Members,
  number,
  object,
  oneOf,
  oneOrMore,
  record,
  records,
  selectStatement,
  sheetField,
  sheetRow,
  text,
  time,
  upTo,
} from "./value-rules.ts";

/**
 * Spread into the doc_types rule of doc.search, so a kind added here is accepted as a filter and
 * also shows up in the shape that the model reads.
 */
export const DOCUMENT_KINDS = ["doc", "sheet", "smartsheet", "smartpage"];
export const SEARCH_SCOPES = ["title", "content", "title_content"];
export const SEARCH_ORDERS = ["best_match", "create_time", "modify_time"];

/** They put a file into a document's store and return a link to it. */
const mediaUploads = ["smartpage", "smartsheet"].flatMap((service) =>
  ["images", "files"].map((kind) =>
    write(
      `${service}.${kind}.upload`,
      { docid: id, "file_path?": localFile, "media_id?": id },
      { note: "a file or a media_id", holds: ({ file_path, media_id }) => !file_path !== !media_id },
    ),
  ),
);
/**
 * Taken from the built specs instead of being typed out again, so the set can't drift from the
 * catalog. The two services and two kinds give four names, from smartpage.images.upload to
 * smartsheet.files.upload.
 */
export const DOCUMENT_MEDIA_UPLOADS = new Set(mediaUploads.map(({ operation }) => operation));

/**
 * Shared by the imports of doc, sheet and smartsheet. The import of a smart page has members of
 * its own, because there the optional title goes by name, not file_name.
 */
const imported = { file_path: localFile, "file_name?": text };
const joinRight = oneOf("none", "read", "edit");

/**
 * In doc.search a scope, an order or paging finds nothing by itself: {search_scope: "title",
 * limit: 10} is refused, while {doc_types: ["sheet"]} passes, since a kind counts as a filter. An
 * empty doc_types list doesn't count.
 */
const doc = [
  read(
    "doc.search",
    {
      "keywords?": oneOrMore(text),
      "search_scope?": oneOf(...SEARCH_SCOPES),
      "sort_by?": oneOf(...SEARCH_ORDERS),
      "doc_types?": listOf(oneOf(...DOCUMENT_KINDS)),
      "limit?": upTo(100),
      "cursor?": text,
      "creator_userids?": listOf(id),
      "visitor_userids?": listOf(id),
      "created_after?": time,
      "created_before?": time,
      "opened_after?": time,
      "opened_before?": time,
    },
    anyFilterBut("search_scope", "sort_by", "limit", "cursor"),
  ),
  read("doc.contents.get", { docid: id, "content_type?": oneOf("markdown") }),
  write("doc.import", { ...imported, doc_type: oneOf("doc") }),
  write("doc.names.update", { docid: id, new_name: text }),
  write("doc.contents.append", { docid: id, content: text }),
  write("doc.contents.overwrite", { docid: id, content: text }),
  write("doc.members.update", { docid: id, add_member_list: documentMemberList }),
  write("doc.rules.update", {
    docid: id,
    "enable_member_join_admin_check?": flag,
    "corp_internal_join_auth?": joinRight,
    "corp_external_join_auth?": joinRight,
  }),
];

/**
 * Spread into the operations on an existing smart page document, so that docid and url follow the
 * same rules in each. Creating and importing leave it out, as record refuses undeclared keys.
 */
const smartDocument = { "docid?": id, "url?": link };
const pageContent = { ...smartDocument, page_id: id, "content?": text, "file_path?": localFile };

/**
 * The members of create_page, rename_page and move_page are checked only where that object is
 * given. So {docid, rename_page: {page_id}} is refused for its missing new_name, but a call
 * without rename_page needs neither. The method of a block update is compared with its case, so
 * "insertbefore" fails.
 */
const smartpage = [
  read("smartpage.pages.get", {
    ...smartDocument,
    "page_id?": id,
    "content_type?": oneOf("markdown", "block"),
    "query?": text,
  }),
  write("smartpage.create", { name: text }),
  write("smartpage.import", { file_path: localFile, "name?": text }),
  write("smartpage.pages.append", pageContent),
  write("smartpage.pages.overwrite", pageContent),
  write("smartpage.pages.update", {
    ...smartDocument,
    "create_page?": record({ page_name: text, "parent_page_id?": id }),
    "rename_page?": record({ page_id: id, new_name: text }),
    "move_page?": record({ page_id: id, "new_parent_page_id?": id }),
  }),
  write("smartpage.blocks.update", {
    ...smartDocument,
    page_id: id,
    method: oneOf("insertBefore", "insertAfter", "replace"),
    block_id: id,
    mdx: text,
  }),
];

/**
 * Spreadsheets address a worksheet by sheet_id, unlike the smart sheet operations built on table,
 * which go by sheet_title. The two can't be swapped, because record refuses the other's key.
 */
const worksheet = { docid: id, sheet_id: id };

/**
 * A start_row of 0 passes although the member is required, since only blank texts and empty lists
 * count as empty. For the same reason rows: [] is refused, but rows: [{}] is accepted, as each
 * member of a row is optional.
 */
const sheet = [
  read("sheet.get", { docid: id }),
  read("sheet.ranges.get", { ...worksheet, range: text, "mode?": oneOf("default") }),
  write("sheet.import", imported),
  write("sheet.contents.update", {
    ...worksheet,
    grid_data: record({ start_row: number, start_column: number, rows: listOf(sheetRow) }),
  }),
  write("sheet.rows.append", { ...worksheet, row: sheetRow }),
  write("sheet.subsheets.delete", worksheet),
];

const table = { docid: id, sheet_title: text };

/** Adding, updating and deleting the parts of a smart sheet's table, each of which has its id under `key`. */
const changesOf = (parts: string, key: string, members: Members) => [
  write(`smartsheet.${parts}.add`, { ...table, [parts]: records(members) }),
  write(`smartsheet.${parts}.update`, { ...table, [parts]: records({ [key]: id, ...members }) }),
  write(`smartsheet.${parts}.delete`, { ...table, [parts]: records({ [key]: id }) }),
];

/** Unlike the other parts, a field goes by its title when it is changed. */
const field = { field_title: text, field_type: text };

/**
 * Fields don't go through changesOf: they are updated by title but deleted by field_id, and their
 * property_ settings need sheetField, where a plain record would refuse them. In changesOf an
 * update requires what an add requires, so changing a view needs view_title next to view_id. The
 * query takes argumentId for its docid, which is stricter than id, and either one statement or a
 * list of up to 20.
 */
const smartsheet = [
  read("smartsheet.sheets.list", { docid: id }),
  ...["fields", "views", "charts"].map((parts) => read(`smartsheet.${parts}.list`, table)),
  read("smartsheet.records.list", {
    ...table,
    "limit?": upTo(100),
    "cursor?": text,
    "fields?": listOf(text),
    "filter?": object,
  }),
  read("smartsheet.records.query", { docid: argumentId, sql: oneOrMore(selectStatement, 20) }),
  write("smartsheet.create", { name: text }),
  write("smartsheet.import", imported),
  write("smartsheet.sheets.add", table),
  write("smartsheet.sheets.update", { docid: id, sheet_id: id, new_sheet_title: text }),
  write("smartsheet.sheets.delete", { docid: id, sheet_id: id }),
  write("smartsheet.fields.add", { ...table, fields: listOf(sheetField(field)) }),
  write("smartsheet.fields.update", { ...table, fields: listOf(sheetField({ ...field, "new_field_title?": text })) }),
  write("smartsheet.fields.delete", { ...table, fields: records({ field_id: id }) }),
  ...changesOf("views", "view_id", { view_title: text, "view_type?": text, "property?": object }),
  ...changesOf("charts", "id", chartMembers),
  ...changesOf("records", "record_id", { values: object }),
];

/**
 * The order has no effect on the specs themselves. The media uploads stay in a constant of their
 * own because DOCUMENT_MEDIA_UPLOADS is derived from them too.
 */
export const documentOperations = [...doc, ...smartpage, ...sheet, ...smartsheet, ...mediaUploads];
