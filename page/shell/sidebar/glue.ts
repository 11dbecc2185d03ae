/** The thread list with its menus, dialogs and hover cards: joins the page once, when it loads. */
export function startSidebar(): void {}
