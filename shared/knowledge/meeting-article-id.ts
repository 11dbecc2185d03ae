/** The vault's folder of meeting articles. */
export const MEETING_ARTICLE_ID_PREFIX = "50_Meetings/";

/** Captures the date as YYYYMMDD, and the rest of the id. Any eight digits pass. */
export const MEETING_ARTICLE_ID_DATE_PATTERN = new RegExp(`^${MEETING_ARTICLE_ID_PREFIX}(\\d{8})-(.*)$`);
