/** Empties the key-value store, and with it the copies that would bring its records back. */
export async function forgetSettings(): Promise<void> {
  localStorage.clear();
  await new Promise<void>((resolve, reject) => {
    const deleting = indexedDB.deleteDatabase('kovimbra-settings');
    deleting.onsuccess = () => resolve();
    deleting.onerror = () => reject(deleting.error);
  });
}

/** Answers how to put the key-value store back to where it is now, as a crash does. */
export function lastOnDisk(): () => void {
  const entries = Object.entries<string>({ ...localStorage });
  return () => {
    localStorage.clear();
    for (const [key, text] of entries) localStorage.setItem(key, text);
  };
}
