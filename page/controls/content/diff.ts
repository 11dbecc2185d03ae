const fileHeader = /^(?:--- a\/|\+\+\+ b\/|(?:---|\+\+\+) \/dev\/null)/;
const tagByMark: Readonly<Record<string, string>> = { "@": "small", "+": "ins", "-": "del" };

export const isDiff = (text: string): boolean => /^@@ .* @@/m.test(text);

/** The lines of a unified diff, for an element of the class "diff", in which added and removed ones stand out. */
export function diffLines(diff: string): (string | HTMLElement)[] {
  return diff.split(/(?<=\n)/).map((line) => {
    const tag = !fileHeader.test(line) && tagByMark[line.charAt(0)];
    return tag ? Object.assign(document.createElement(tag), { textContent: line }) : line;
  });
}
