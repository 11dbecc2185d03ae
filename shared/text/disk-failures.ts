const fullDisk = {
  "zh-CN": "磁盘已满，请清理出空间后重试。",
  "en-US": "The disk is full. Free some space and try again.",
};

/** What the user is told of a full or failing disk, by the system's code. */
export const diskFailures = {
  ENOSPC: fullDisk,
  EDQUOT: fullDisk,
  EROFS: {
    "zh-CN": "磁盘现在是只读的，无法保存。请恢复写入权限后重试。",
    "en-US": "The disk is read-only now, so nothing can be saved. Make it writable and try again.",
  },
  EIO: {
    "zh-CN": "磁盘读写出错，请检查磁盘后重试。",
    "en-US": "The disk reports an error. Check it and try again.",
  },
};

/** Only the text of a failure reaches the page, which may put it in a sentence of its own. */
export function diskFailureIn(text: string): keyof typeof diskFailures | undefined {
  const codes = Object.keys(diskFailures) as (keyof typeof diskFailures)[];
  return codes.find((code) => Object.values(diskFailures[code]).some((sentence) => text.includes(sentence)));
}
