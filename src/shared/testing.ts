/** Empties the key-value store, and with it the copies that would bring its records back. */
export async function forgetSettings(): Promise<void> {
  localStorage.clear();
  await new Promise<void>((resolve, reject) => {
    const deleting = indexedDB.deleteDatabase('kovimbra-settings');
    deleting.onsuccess = () => resolve();
    deleting.onerror = () => reject(deleting.error);
  });
}
