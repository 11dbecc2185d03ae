// Test files that follow each other share a browser, and with it whatever the page has remembered.
localStorage.clear();
sessionStorage.clear();
