// Sentences of the host about videos that the page knows by their words.

export const VIDEO_QUEUE_FULL = "视频队列已满（最多 5 个任务，其中 2 个同时生成），请等待任务完成。";

/** For a reference that the gateway can't take. */
export const VIDEO_REFERENCE_REJECTION =
  "参考素材无法读取、格式不受支持，或者过大（单张图片 24 MiB，合计 64 MiB），请重新选择。";
