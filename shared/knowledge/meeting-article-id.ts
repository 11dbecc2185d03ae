/** The vault's folder of meeting articles. */
export const MEETING_ARTICLE_ID_PREFIX = "50_Meetings/";

/** Captures the date as YYYYMMDD, and the rest of the id. Any eight digits pass. */
export const MEETING_ARTICLE_ID_DATE_PATTERN = new RegExp(`^${MEETING_ARTICLE_ID_PREFIX}(\\d{8})-(.*)$`);

const STRICT_DATE_RE = /^\d{4}-\d\d-\d\d$/;

/** Returns the text if it is exactly one day of the calendar, written YYYY-MM-DD. */
export function parseExtractedMeetingDate(raw: string): string | null {
  const date = raw.trim();
  return STRICT_DATE_RE.test(date) && new Date(date).toJSON()?.startsWith(date) ? date : null;
}

/** Null unless the id is that of a dated meeting and the date is valid. */
export function rebuildMeetingArticleIdWithDate(articleId: string, newDate: string): string | null {
  const title = MEETING_ARTICLE_ID_DATE_PATTERN.exec(articleId)?.[2];
  const date = parseExtractedMeetingDate(newDate);
  return title && date ? `${MEETING_ARTICLE_ID_PREFIX}${date.replaceAll("-", "")}-${title}` : null;
}
