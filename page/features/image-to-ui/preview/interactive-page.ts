const framework = /react|vue|ionic|babel/i;
const mounting =
  /ReactDOM\.(?:createRoot|render)|Vue\.createApp|defineCustomElements|customElements\.define|(?:getElementById|querySelector)\([^)]*(?:root|app)[^)]*\)\.(?:innerHTML|append|replaceChildren)/i;

/** Returns true if a page is empty until a script has mounted its content, which only the preview window runs. */
export function detectInteractivePreview(html: string): boolean {
  const page = new DOMParser().parseFromString(html, "text/html");
  const isEmpty = (element: Element) => element.childElementCount === 0 && !element.textContent?.trim();
  return (
    [...page.querySelectorAll("#root, #app, ion-app")].some(isEmpty) &&
    [...page.scripts].some(({ src, textContent }) => framework.test(src) || mounting.test(textContent ?? ""))
  );
}
