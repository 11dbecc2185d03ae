/** Where the page keeps the thread that was being read, in its local storage. */
export const viewedThreadKey = "corvanta.viewedThread";
