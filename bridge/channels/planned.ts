// Members of features that are still to be built, so that every name has its place from the start.
import { plannedRequests, push } from "../members.ts";

/** What a running turn needs of the person, and what steers it. */
export const turnMembers = {
  ...plannedRequests("session", [
    "submitPrompt",
    "pauseSession",
    "resumeSession",
    "resumePausedSubmission",
    "resolveApproval",
    "reviseApprovalContent",
    "runSuggestedCommand",
    "createCommit",
    "compactContext",
    "retryContextCompaction",
    "confirmSemanticMemoryCandidate",
  ]),
  // The page knows this group's channels by their names.
  ...plannedRequests("permission-access", [
    "getPermissionAccess",
    "updatePermissionAccess",
    "getSecurityCenterSettings",
    "updateSecurityCenterSettings",
  ]),
};

/**
 * The group passed here is "workspace", not the composer of the export's name, so anyone who looks
 * for these requests by their group must search for "workspace".
 */
export const composerMembers = plannedRequests("workspace", [
  "getWorkspaceTree",
  "searchMentions",
  "pickComposerAttachments",
  "resolveComposerAttachments",
  "materializeComposerAttachments",
  "readClipboardImageAttachment",
  "readClipboardFileAttachments",
  "readImageDataUrl",
]);

/**
 * The group decides where a name belongs, not the name itself: monsterLaunchSpectacle doesn't
 * mention artifacts, yet it is requested under "artifact" like the three before it.
 */
export const artifactMembers = plannedRequests("artifact", [
  "getArtifactFileCapabilities",
  "performArtifactFileAction",
  "revealArtifactForSpectacle",
  "monsterLaunchSpectacle",
]);

/**
 * The push stands outside the planned list because that list takes bare request names, while a
 * push needs its full channel, group included. Its payload is unknown, so a listener must narrow
 * it before reading a field.
 */
export const updateMembers = {
  ...plannedRequests("update", ["getUpdateState", "checkForUpdates", "retryUpdateDownload", "requestRestartToUpdate"]),
  onUpdateStateChanged: push<unknown>("update:state-changed"),
};

/**
 * Using and configuring skills, together with the MCP servers. The management members below pass
 * the same "skill" group, so a new name must be absent from both lists.
 */
export const skillMembers = plannedRequests("skill", [
  "getMcpRegistry",
  "updateMcpRegistry",
  "testMcpServer",
  "invokeMcpServer",
  "getSkillRegistry",
  "updateSkillRegistry",
  "runSkillExecution",
]);

/** Installing and removing skills. */
export const skillManagementMembers = plannedRequests("skill", [
  "selectSkillInstallSource",
  "previewSkillInstall",
  "applySkillInstall",
  "removeSkill",
  "readSkillDraft",
]);

/**
 * A list of one, since the group and its names are passed in the same form whatever their number.
 * The group is "desktop", so the export's name doesn't tell it.
 */
export const documentationMembers = plannedRequests("desktop", ["getDocumentationPage"]);

/**
 * Requests ask the host, while the four pushes come from it unasked. A push's member name and
 * channel are written separately and can differ: onTaskAttentionNavigation listens on
 * "task-attention:navigate". Renaming the member therefore leaves the channel as it is, and sender
 * and listener must keep the same channel text.
 */
export const taskAttentionMembers = {
  ...plannedRequests("task-attention", [
    "getTaskAttentionSnapshot",
    "markTaskAttentionViewed",
    "requestTaskAttentionNavigation",
    "resolveTaskAttention",
    "upsertTaskAttention",
  ]),
  onTaskAttentionSnapshot: push<unknown>("task-attention:snapshot-changed"),
  onTaskAttentionDelivery: push<unknown>("task-attention:delivery"),
  onTaskAttentionNavigation: push<unknown>("task-attention:navigate"),
  onTaskAttentionApprovalAction: push<unknown>("task-attention:approval-action"),
};

/**
 * channels/knowledge.ts exports the same name with typed requests, so a module that imports both
 * needs an alias. Where two such objects are spread into one, the later spread wins for a shared
 * key such as searchLlmWiki. The index progress push uses the same channel in both, here with an
 * unknown payload.
 */
export const knowledgeMembers = {
  ...plannedRequests("knowledge", [
    "getLlmWikiSnapshot",
    "searchLlmWiki",
    "answerLlmWiki",
    "healthCheckLlmWiki",
    "createLlmWikiStarterTemplates",
    "getLlmWikiSourceNormalizerSnapshot",
    "normalizeLlmWikiSources",
    "promoteLlmWikiSources",
    "clearLlmWikiSourceRecords",
    "openLlmWikiSourcesFolder",
  ]),
  onLlmWikiIndexProgress: push<unknown>("knowledge:index-progress"),
};

/**
 * One push, "agenda:event", serves the whole group, and its payload is unknown, so a listener must
 * find out what kind of event it got before using it. connectFeishu belongs to this group too,
 * although it lacks the agenda prefix of its neighbours.
 */
export const agendaMembers = {
  ...plannedRequests("agenda", [
    "agendaGetSnapshot",
    "agendaGetItem",
    "agendaCreateItem",
    "agendaUpdateItem",
    "agendaRestoreItem",
    "agendaCompleteItem",
    "agendaArchiveItem",
    "agendaCloseoutPreview",
    "agendaApplyCloseout",
    "agendaGetConflict",
    "agendaResolveConflict",
    "agendaGetConnections",
    "agendaConnectSource",
    "agendaDisconnectSource",
    "agendaRefreshSource",
    "connectFeishu",
  ]),
  onAgendaEvent: push<unknown>("agenda:event"),
};

/**
 * Connecting, disconnecting and opening the authorization are requests; the connection's state can
 * also arrive unasked through the push. Its payload is unknown and has to be checked before use.
 */
export const wecomMembers = {
  ...plannedRequests("wecom", ["getWecomConnection", "connectWecom", "disconnectWecom", "openWecomAuthorization"]),
  onWecomConnectionSnapshot: push<unknown>("wecom:connection-snapshot"),
};

/**
 * channels/meetings.ts exports the same name with typed members, among them some that have no
 * place here, such as meetingRecorderDiscard and meetingWorkOutcome. Replacing one object by the
 * other therefore changes which keys exist, not just their types. The progress push has the same
 * channel in both.
 */
export const meetingMembers = {
  ...plannedRequests("meeting", [
    "meetingRecorderOpen",
    "meetingRecorderAppendChunk",
    "meetingRecorderRollSegment",
    "meetingRecorderFinalize",
    "meetingLiveTranscribe",
    "meetingTranscribe",
    "meetingTranscriptRead",
    "meetingTranscriptSave",
    "meetingSummarize",
    "meetingSummaryRead",
    "meetingSummarySave",
    "meetingLibraryList",
    "meetingLibraryRename",
    "meetingLibraryDelete",
    "meetingLibraryImport",
    "meetingLibraryReadAudio",
  ]),
  onMeetingTranscribeProgress: push<unknown>("meeting:transcribe-progress"),
};

/**
 * Two families of names, fs and amap, share the one "field-sales" group. fsReorderPlanStops and
 * fsReorderPlanStopsExplicit are separate members, so a caller of one isn't served by a handler
 * for the other.
 */
export const fieldSalesMembers = plannedRequests("field-sales", [
  "fsGetData",
  "fsGetConfig",
  "fsSaveConfig",
  "fsImportAccountsCsv",
  "fsUpsertSite",
  "fsClearData",
  "fsCreatePlan",
  "fsRenamePlan",
  "fsDeletePlan",
  "fsUpsertVisitStop",
  "fsRemoveStop",
  "fsReorderPlanStops",
  "fsReorderPlanStopsExplicit",
  "fsAddSitesToPlan",
  "fsAddPlanToMemory",
  "fsPreviewFeishuPlans",
  "fsApplyFeishuPlans",
  "amapGetJsConfig",
  "amapGeocode",
  "amapDistrict",
  "amapDrivingRoute",
  "amapTransitRoute",
]);

/**
 * channels/publishing.ts types many of these names but divides them: deploys, uploads and pickers
 * are in its publishingMembers, the configuration and connector requests in
 * cloudflareAccountMembers. The four HtmlStudio names are in neither, so dropping this list in
 * favour of those two objects would lose them.
 */
export const publishingMembers = plannedRequests("publishing", [
  "cfGetConfig",
  "cfSaveConfig",
  "cfAuthorize",
  "cfCheckStatus",
  "cfTestWorkersAi",
  "cfDeployPages",
  "cfListR2Buckets",
  "cfPickR2Uploads",
  "cfUploadR2",
  "cfConnectorGetState",
  "cfConnectorConnect",
  "cfConnectorCheck",
  "cfConnectorCancel",
  "cfConnectorDisconnect",
  "cfConnectorSelectAccount",
  "pickHtmlStudioSource",
  "prepareHtmlStudio",
  "pickCloudflarePagesProjectFolder",
  "pickCloudflarePagesBuiltDirectory",
  "readHtmlStudioPreview",
  "saveHtmlStudioEdit",
]);

/**
 * The typed forms of most of these names are spread over channels/media.ts and
 * channels/media-generation.ts, by credits, files, prompts and generation.
 * downloadPromptCorvantaVideo is in none of those objects. runPromptCorvantaImageGen is a bare
 * name here, whereas its typed form also declares a progress type.
 */
export const mediaMembers = plannedRequests("media", [
  "getPromptCorvantaCreditStatus",
  "redeemPromptCorvantaCode",
  "getPromptCorvantaVideoCreditStatus",
  "redeemPromptCorvantaVideoCode",
  "getPromptCorvantaMediaCatalog",
  "getPromptCorvantaMediaTasks",
  "readPromptCorvantaMediaSessions",
  "recoverPromptCorvantaImageTask",
  "runPromptCorvantaImageGen",
  "proposePromptCorvantaRevision",
  "persistPromptCorvantaRevisionDraft",
  "dismissPromptCorvantaRevisionDraft",
  "rememberPromptCorvantaDirection",
  "downloadPromptCorvantaVideo",
  "savePromptCorvantaImage",
  "savePromptCorvantaVideo",
  "preparePromptCorvantaVideoHandoff",
  "prepareLocalVideoPreview",
  "prepareCompatibleLocalVideoPreview",
]);

/**
 * Each name contains PromptCorvantaDrama, which keeps it distinct when the members of several
 * groups are merged into one object. No push is declared here, so generating, cancelling and
 * reading the logs are separate requests, and nothing in this group announces that a shot is done.
 */
export const dramaMembers = plannedRequests("drama", [
  "listPromptCorvantaDramaProjects",
  "createPromptCorvantaDramaProject",
  "savePromptCorvantaDramaProject",
  "deletePromptCorvantaDramaProject",
  "deletePromptCorvantaDramaEpisode",
  "planPromptCorvantaDramaEpisode",
  "applyPromptCorvantaDramaEpisodePlan",
  "checkPromptCorvantaDramaContinuity",
  "refinePromptCorvantaDramaScript",
  "revisePromptCorvantaDramaShot",
  "resolvePromptCorvantaDramaAuthoringProposal",
  "getPromptCorvantaDramaAuthoringLog",
  "generatePromptCorvantaDramaShots",
  "cancelPromptCorvantaDramaShot",
  "listPromptCorvantaDramaGenerationLogs",
  "getPromptCorvantaDramaGenerationLog",
  "startPromptCorvantaDramaQuickProduction",
  "retryPromptCorvantaDramaQuickDelivery",
  "preparePromptCorvantaDramaDelivery",
  "handoffPromptCorvantaDramaEditor",
  "savePromptCorvantaDramaStructure",
  "savePromptCorvantaDramaEpisodeAssetNote",
  "savePromptCorvantaDramaCanvas",
  "generatePromptCorvantaDramaCanvasNode",
  "cancelPromptCorvantaDramaCanvasNode",
  "importPromptCorvantaDramaCanvasAsset",
  "importPromptCorvantaDramaGeneratedAsset",
  "savePromptCorvantaDramaSettlement",
  "expandPromptCorvantaDramaSettlement",
  "savePromptCorvantaDramaDirection",
  "savePromptCorvantaDramaFrame",
  "ensurePromptCorvantaDramaDirector",
  "getPromptCorvantaDramaDirectorStatus",
  "getPromptCorvantaDramaTutorialMedia",
  "listPromptCorvantaDramaAssets",
  "listPromptCorvantaDramaProjectAssets",
  "ensurePromptCorvantaDramaDefaultAssets",
  "createPromptCorvantaDramaAsset",
  "revisePromptCorvantaDramaAsset",
  "deletePromptCorvantaDramaAsset",
  "attachPromptCorvantaDramaAsset",
  "detachPromptCorvantaDramaAsset",
  "getPromptCorvantaDramaAssetUsage",
  "previewPromptCorvantaDramaAssetChange",
  "applyPromptCorvantaDramaAssetChange",
  "pickPromptCorvantaDramaAssets",
]);

/**
 * runFigmaImageGen and runSpriteAnimate also exist as typed requests in panelImageMembers, under
 * the same "plugin" prefix. When both objects are spread into one, their order decides which form
 * the page gets.
 */
export const creativeMembers = plannedRequests("plugin", [
  "updatePluginRegistry",
  "videoReelmarkRecommend",
  "clipCorvantaSuggestCustomization",
  "videoCorvantaClassifyContext",
  "videoCorvantaPersistContext",
  "runFigmaImageGen",
  "runSpriteAnimate",
]);

/**
 * A chinaChannel job is split into submitting, status, result and artifacts, each a member of its
 * own. There is no push beside them, so this group offers the status request and no notice for
 * learning how a job stands.
 */
export const socialSourceMembers = plannedRequests("social-source", [
  "chinaChannelSubmitJob",
  "chinaChannelGetJobStatus",
  "chinaChannelGetJobResult",
  "chinaChannelGetJobArtifacts",
  "chinaChannelDownloadMedia",
  "chinaChannelExportJson",
  "chinaChannelExportMarkdown",
  "youtubeSearch",
  "youtubeGetDetail",
  "socialSourceRedeem",
]);
