/** Both rise with a change of the account too. A step that waits drops its result when its counter has moved. */
export interface ImageHistoryState {
  imageHistoryLoadSequence: number;
  /** The last result that was asked for wins. */
  promptCorvantaImageExactOpenSequence: number;
}

export const createImageHistoryState = (): ImageHistoryState => ({
  imageHistoryLoadSequence: 0,
  promptCorvantaImageExactOpenSequence: 0,
});
