/** What the image studio keeps of its balance and of the voucher dialog. */
export interface ImageCreditState {
  /** Rises with every read of the balance: only the newest may show its answer. */
  imageCreditSequence: number;
  redeemCountdown: ReturnType<typeof setInterval> | undefined;
  /** Of the credit mode; made when it is first opened. */
  redeemDialog: HTMLDialogElement | undefined;
}

export const createImageCreditState = (): ImageCreditState => ({
  imageCreditSequence: 0,
  redeemCountdown: undefined,
  redeemDialog: undefined,
});
