// What the knowledge base has to tell the user, as codes with values. The page words them in its language.

export type NoticeValues = Record<string, string | number>;

export interface Notice<Code extends string> {
  code: Code;
  values?: NoticeValues;
}

/** Why a file could not be converted, or what to check in its text. */
export type SourceNotice = Notice<
  | "not_a_file"
  | "unreadable"
  | "too_large"
  | "out_of_memory"
  | "timed_out"
  | "unsupported"
  | "old_word"
  | "old_powerpoint"
  | "old_excel"
  | "picture"
  | "not_text"
  | "no_text"
  | "unclear_encoding"
  | "invalid_json"
  | "archive_listed"
  | "preview_limited"
  | "rows_limited"
  | "office_extracted"
  | "office_empty"
  | "office_locked"
  | "office_damaged"
  | "pdf_extracted"
  | "pdf_scanned"
  | "pdf_garbled"
  | "pdf_locked"
  | "pdf_damaged"
  | "embedded_resources"
>;
