/*
 * Describes the calls for social source jobs, their results, downloads and exports, as entries
 * from which the bridge makes functions. A job is followed by its id together with its channel, so
 * the page has to keep both. Most results are typed `unknown`, which makes a caller narrow them
 * before use.
 */
import { request } from "../members.ts";

interface ExportOutcome {
  /**
   * Optional, so an outcome without it has to be read as not cancelled; test for truth, not for
   * `false`.
   */
  cancelled?: boolean;
}

/** This version doesn't include the search of social platforms, so each of these is refused with a sentence that says so. */
export const socialSourceMembers = {
  chinaChannelSubmitJob: request<[job: { channel: string; action: string; params: object }], unknown>(
    "social-source:submit-job",
  ),
  chinaChannelGetJobStatus: request<[jobId: string, channel: string], unknown>("social-source:get-job-status"),
  chinaChannelGetJobResult: request<[jobId: string, channel: string], unknown>("social-source:get-job-result"),
  chinaChannelGetJobArtifacts: request<[jobId: string, channel: string], unknown>("social-source:get-job-artifacts"),
  chinaChannelDownloadMedia: request<[media: object], ExportOutcome>("social-source:download-media"),
  chinaChannelExportJson: request<[file: { filename: string; items: unknown[] }], ExportOutcome>(
    "social-source:export-json",
  ),
  chinaChannelExportMarkdown: request<[file: { filename: string; content: string; itemCount: number }], ExportOutcome>(
    "social-source:export-markdown",
  ),
  youtubeSearch: request<[search: object], unknown>("social-source:youtube-search"),
  youtubeGetDetail: request<[video: object], unknown>("social-source:youtube-get-detail"),
  socialSourceRedeem: request<[code: string], unknown>("social-source:redeem"),
};
