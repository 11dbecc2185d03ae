const longData = /(data:[\w/+.-]+;base64,)([A-Za-z0-9+/=]{400,})/g;

export interface FoldedCode {
  text: string;
  /** Shortens what is added later. */
  fold(added: string): string;
  /** Puts the data back into a text that was edited since. */
  unfold(edited: string): string;
}

/** Shortens embedded pictures and fonts: a line of a million letters hides the code around it, and holds the editor up. */
export function foldData(code: string): FoldedCode {
  const hidden: string[] = [];
  const fold = (text: string) =>
    text.replace(longData, (_, head: string, data: string) => {
      hidden.push(data);
      return `${head}⟦${hidden.length} · ${Math.ceil((data.length * 3) / 4 / 1024)} KB⟧`;
    });
  return {
    text: fold(code),
    fold,
    unfold: (edited) => edited.replace(/⟦(\d+) · \d+ KB⟧/g, (mark, number) => hidden[Number(number) - 1] ?? mark),
  };
}
