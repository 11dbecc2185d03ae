// Keeps what the public library answered: in memory, and in the browser's database for the next start.

const DATABASE = "corvanta-desktop-public-library-v2";
const STORE = "objects";
const TIME_LIMIT_MS = 1_500;
/** What a view has fetched is written together, once the view is on screen. */
const WRITE_DELAY_MS = 500;

/** It never fails: a database that can't be read or written only costs a request. */
export interface LibraryCache {
  get(key: string): Promise<unknown>;
  put(key: string, value: unknown): Promise<void>;
  remove(key: string): Promise<void>;
  /** Deletes whatever isn't below this folder. Each version of the library has one, and nobody asks for an old one again. */
  keepOnly(folder: string): Promise<void>;
}

/** Null means that there is no database, so that nothing outlives the page. */
export function createLibraryCache(options: { factory?: IDBFactory | null } = {}): LibraryCache {
  const memory = new Map<string, unknown>();
  let opening: Promise<IDBDatabase | undefined> | undefined;
  /** Asked once, as a new view needs a dozen documents that mostly aren't there. Undefined if it can't be read. */
  let storedKeys: Promise<Set<unknown> | undefined> | undefined;
  let writing: Promise<unknown> | undefined;
  const unwritten = new Set<string>();

  function open(): Promise<IDBDatabase | undefined> {
    opening ??= openDatabase(options, () => {
      opening = undefined;
    });
    return opening;
  }

  async function perform(mode: IDBTransactionMode, ask: (store: IDBObjectStore) => IDBRequest): Promise<unknown> {
    const database = await open();
    if (!database) return undefined;
    return new Promise((resolve) => {
      let result: unknown;
      const settle = () => {
        clearTimeout(timer);
        resolve(result);
      };
      const timer = setTimeout(settle, TIME_LIMIT_MS);
      try {
        const transaction = database.transaction(STORE, mode);
        const request = ask(transaction.objectStore(STORE));
        request.onsuccess = () => {
          result = request.result;
        };
        transaction.oncomplete = transaction.onerror = transaction.onabort = settle;
      } catch {
        settle();
      }
    });
  }

  async function isStored(key: string): Promise<boolean> {
    storedKeys ??= perform("readonly", (store) => store.getAllKeys()).then((keys) =>
      Array.isArray(keys) ? new Set(keys) : undefined,
    );
    return (await storedKeys)?.has(key) ?? true;
  }

  async function writeAll(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, WRITE_DELAY_MS));
    writing = undefined;
    const keys = [...unwritten].filter((key) => memory.has(key));
    unwritten.clear();
    if (keys.length === 0) return;
    await perform("readwrite", (store) => keys.map((key) => store.put(memory.get(key), key)).at(-1)!);
  }

  return {
    async get(key) {
      if (memory.has(key)) return memory.get(key);
      if (!(await isStored(key))) return undefined;
      const value = await perform("readonly", (store) => store.get(key));
      if (value !== undefined) memory.set(key, value);
      return value;
    },
    async put(key, value) {
      memory.set(key, value);
      unwritten.add(key);
      writing ??= writeAll();
      await writing;
    },
    async remove(key) {
      memory.delete(key);
      await perform("readwrite", (store) => store.delete(key));
    },
    async keepOnly(folder) {
      for (const key of memory.keys()) if (!key.startsWith(`${folder}/`)) memory.delete(key);
      await perform("readwrite", (store) => {
        store.delete(IDBKeyRange.upperBound(`${folder}/`, true));
        // "0" is the character after the slash.
        return store.delete(IDBKeyRange.lowerBound(`${folder}0`));
      });
    },
  };
}

function openDatabase(options: { factory?: IDBFactory | null }, forget: () => void): Promise<IDBDatabase | undefined> {
  return new Promise((resolve) => {
    let isAwaited = true;
    const settle = (database?: IDBDatabase) => {
      isAwaited = false;
      clearTimeout(timer);
      resolve(database);
    };
    const timer = setTimeout(settle, TIME_LIMIT_MS);
    try {
      // Reading the global may fail as well.
      const request = (options.factory === undefined ? indexedDB : options.factory)!.open(DATABASE, 1);
      request.onupgradeneeded = () => {
        if (!request.result.objectStoreNames.contains(STORE)) request.result.createObjectStore(STORE);
      };
      request.onsuccess = () => {
        const database = request.result;
        if (!isAwaited) return database.close();
        database.onversionchange = () => {
          database.close();
          forget();
        };
        settle(database);
      };
      request.onerror = request.onblocked = () => settle();
    } catch {
      settle();
    }
  });
}
