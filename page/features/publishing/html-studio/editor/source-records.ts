/** Replaces the source from `start` up to `end`. */
export interface Splice {
  start: number;
  end: number;
  text: string;
}

/** A text of the source without the white space around it. */
export interface SourceText extends Splice {
  /** The value of its element's "data-html-studio-texts"; empty for the body, which may have no tag to carry one. */
  owner: string;
}

export interface SourcePicture {
  /** As the source has it, which may be relative. */
  address: string;
  /** Each is replaced by the attribute that its `text` names, with the new address. */
  addresses: Splice[];
  /** Whatever would keep the old picture on screen. */
  removals: Splice[];
}

export interface NumberedSource {
  /** Without that, a browser may read typed characters beyond ASCII in another encoding. */
  declaresUtf8: boolean;
  texts: SourceText[];
  /** By the value of "data-html-studio-image". */
  pictures: SourcePicture[];
}

/** What the user has changed, by the index in `texts` and `pictures`. */
export interface SourceChanges {
  texts: Map<number, string>;
  pictures: Map<number, string>;
}
