// What a follow-up prompt refers to and asks for, in Chinese and English. Each pattern is narrow on purpose: a match
// writes a path into the prompt, and some together switch the network off.
export const SAME_DIRECTORY_PATTERN =
  /(?:同一个?|相同的?|同样的|(?:刚才|之前|上次)的?(?:那个)?|那个)(?:目录|文件夹)|\b(?:same|that|previous) (?:folder|directory)\b/i;
export const SAME_BATCH_PATTERN =
  /(?:同一|这一?|那一?|上一)批|(?:刚才|之前|上次)的?那些|\b(?:same|that|previous|last) batch\b/i;
export const RESUME_DATA_PATTERN =
  /简历|résumé|\bCVs?\b|\bresume (?:pdf|file|data|folder)s?\b|\b(?:the|these|those|all|same|of|their) resumes\b/i;
export const SCHOOL_RANKING_PATTERN =
  /(?:学校|院校|高校|大学)的?排名|QS\s*(?:排名|前\s*\d|top\s*\d|rank)|\b(?:school|university|college) rank(?:ing)?s?\b/i;
export const VERIFY_RUN_PATTERN = /验证|校验|运行|执行|跑一下|\b(?:verify|validate|(?:re-?)?run|execute)\b/i;
export const QUESTION_PATTERN = /[?？]|为什么|什么|多少|哪些|哪个|吗|^\s*(?:what|why|how|which|who|where)\b/i;
export const EXPORT_PATTERN = /导出|另存|输出[为成到]|\b(?:export|save (?:it |them )?as)\b/i;
export const LAST_CSV_PATTERN =
  /(?:刚才|刚刚|上一?个|上次|之前|那个|那份)[^，。\n]{0,6}csv|\b(?:last|latest|previous|that|same) csv\b/i;
export const LAST_SCRIPT_PATTERN =
  /(?:刚才|刚刚|上一?个|上次|之前|那个)[^，。\n]{0,6}脚本|\b(?:last|latest|previous|that|same) script\b/i;
export const BUILD_REPAIR_PATTERN =
  /(?:重新|再次?|继续)(?:构建|编译|打包)|(?:构建|编译|打包)(?:失败|报错|错误)|修复[^，。\n]{0,6}(?:构建|编译)|\b(?:rebuild|build (?:it |the project )?again|(?:fix|repair) the build|build (?:failed|fails|errors?))\b/i;
/** An absolute path of either platform. */
export const EXPLICIT_PATH_PATTERN = /(?<![\w/.])(?:[A-Za-z]:[\\/]|~?\/[^\s/]+\/)/;
