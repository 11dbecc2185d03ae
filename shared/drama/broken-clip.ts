// A quick film's record has one text for what stopped it. Both sides know here which shot that is about.

export const brokenClipMessage = (shotNumber: number): string =>
  `镜头 ${shotNumber} 的片段无法使用，也无法重新下载。请检查网络后重新合成，或重新生成这个镜头。`;

export const brokenClipNumber = (message = ""): number | undefined => {
  const number = /^镜头 (\d+) 的片段无法使用/.exec(message)?.[1];
  return number === undefined ? undefined : Number(number);
};
