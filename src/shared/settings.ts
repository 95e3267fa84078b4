// Small records in the on-device key-value store, as JSON text under versioned keys. The store can be blocked, full or
// damaged: reading then gives nothing and writing says false.

export function readSettingText(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
}

export function readSetting(key: string): unknown {
  const text = readSettingText(key);
  return text === undefined ? undefined : parseJson(text);
}

export function writeSettingText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export function writeSetting(key: string, value: unknown): boolean {
  return writeSettingText(key, JSON.stringify(value));
}

export function removeSetting(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // A store that is blocked holds nothing.
  }
}

/** The keys in use that begin like this. */
export function settingKeys(beginning: string): string[] {
  try {
    return Object.keys(localStorage).filter(key => key.startsWith(beginning));
  } catch {
    return [];
  }
}

/** The value of a JSON text; nothing for a text that is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
