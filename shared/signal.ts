/** One kind of event: listeners are called in the order in which they joined; `on` returns the way to leave. */
export interface Signal<Value = void> {
  on(listener: (value: Value) => void): () => void;
}

export interface EmittedSignal<Value = void> extends Signal<Value> {
  emit(value: Value): void;
}

export function createSignal<Value = void>(): EmittedSignal<Value> {
  const listeners = new Set<(value: Value) => void>();
  return {
    on(listener) {
      // A function of its own, so that one listener can join twice and leave once.
      const entry = (value: Value) => listener(value);
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    emit(value) {
      for (const listener of [...listeners]) {
        try {
          listener(value);
        } catch (error) {
          // The others still have to hear of it: a quit, for one, must reach everybody.
          console.error("An event listener failed:", error);
        }
      }
    },
  };
}
