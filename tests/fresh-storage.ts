/** Each file of page tests finds the browser's storage empty, whatever ran before it in the same browser. */
localStorage.clear();
for (const { name } of await indexedDB.databases()) {
  if (!name) continue;
  await new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = resolve;
    request.onerror = reject;
  });
}

export {};
