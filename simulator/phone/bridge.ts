/*
 * Stands in for the native side of Capacitor. Once open has put its functions on the window, a
 * promise call is logged, answered by the newest matching script or else by the service, and
 * returned as plain data. Event listeners take a separate path: they are registered under an id
 * and are reached through emit. Scripts and listeners are both matched by the name
 * "plugin.operation" or "plugin.event".
 */
import { PhoneError } from './plugin';

export interface NativeCall {
  plugin: string;
  operation: string;
  argument: unknown;
}

/**
 * May answer by itself, or call `real` to let the plugin do the work and then change, delay or
 * drop its result.
 */
export type Script = (argument: unknown, real: () => Promise<unknown>) => unknown;

/** The operations of one plugin. Each gets the one record that was sent, as the plugin's type promises it. */
export type Service = Record<string, (argument: never) => Promise<unknown>>;

type Listener = (detail: unknown) => void;

/** What the bridge core looks for in a page that a phone shell has opened. */
interface ShellPage {
  androidBridge?: unknown;
  Capacitor?: {
    getPlatform?: unknown;
    PluginHeaders?: { name: string; methods: { name: string; rtype: string }[] }[];
    convertFileSrc?(uri: string): string;
    nativePromise?(plugin: string, operation: string, argument?: unknown): Promise<unknown>;
    nativeCallback?(plugin: string, operation: string, argument: unknown, listener: Listener): Promise<string>;
  };
}

/** The way between the page and the plugins: writes down every call, and lets scripts answer in a plugin's place. */
export class NativeBridge {
  readonly calls: NativeCall[] = [];
  readonly #keepCalls: number;
  readonly #scripts: { name: string; answer: Script }[] = [];
  /**
   * Keyed by callback id, so several listeners can wait for one event and be removed singly.
   */
  readonly #listeners = new Map<string, { name: string; listener: Listener }>();

  constructor(keepCalls: number) {
    this.#keepCalls = keepCalls;
  }

  /** Puts the plugins where the bridge core finds them. It looks only once, when it loads. */
  open(services: Record<string, Service>, convertFileSrc: (uri: string) => string): void {
    const page = window as ShellPage;
    // With `androidBridge` already set, an earlier open was here, and opening again just replaces
    // the functions.
    if (page.Capacitor?.getPlatform && !page.androidBridge) {
      throw new Error('The phone must be installed before @capacitor/core loads.');
    }
    page.androidBridge = {};
    // An existing Capacitor object is extended rather than replaced, so references to it stay
    // good.
    page.Capacitor = Object.assign(page.Capacitor ?? {}, {
      PluginHeaders: Object.entries(services).map(([name, service]) => ({
        name,
        methods: [
          { name: 'addListener', rtype: 'callback' },
          ...['removeListener', ...Object.keys(service)].map(operation => ({ name: operation, rtype: 'promise' })),
        ],
      })),
      convertFileSrc,
      nativePromise: (plugin: string, operation: string, argument: unknown = {}) =>
        operation === 'removeListener'
          ? this.#unlisten(plugin, argument as { eventName: string; callbackId: string })
          : this.#call(services, { plugin, operation, argument: asData(argument) }),
      // The headers offer only addListener as a callback, so the operation's name isn't needed.
      nativeCallback: (plugin: string, _operation: string, argument: unknown, listener: Listener) =>
        this.#listen(plugin, argument as { eventName: string }, listener),
    });
  }

  script(plugin: string, operation: string, answer: Script): () => void {
    const script = { name: `${plugin}.${operation}`, answer };
    this.#scripts.push(script);
    return () => {
      const index = this.#scripts.indexOf(script);
      // After a second call the index is -1, and splice would then remove the last script, which
      // is another one.
      if (index >= 0) this.#scripts.splice(index, 1);
    };
  }

  emit(plugin: string, event: string, detail: unknown): void {
    for (const { name, listener } of this.#listeners.values()) {
      // Listeners run after the emitter's current code, each with its own copy, and one that
      // throws stops neither the emitter nor the others. The copy is made only then, so the detail
      // must not be changed right after emit.
      if (name === `${plugin}.${event}`) queueMicrotask(() => listener(asData(detail)));
    }
  }

  async #call(services: Record<string, Service>, call: NativeCall): Promise<unknown> {
    // Written before anything runs, so failed and unimplemented calls are in the log too.
    this.#write(call);
    const { plugin, operation, argument } = call;
    const real = async () => {
      const serve = services[plugin]?.[operation];
      if (!serve) throw new PhoneError(`${plugin}.${operation} is not part of this phone.`, 'UNIMPLEMENTED');
      return serve(argument as never);
    };
    // The last script added wins; removing it brings an earlier one for the same operation back.
    const script = this.#scripts.findLast(({ name }) => name === `${plugin}.${operation}`);
    try {
      // A plugin that returns nothing, or null, yields an empty record.
      return asData(await (script ? script.answer(argument, real) : real())) ?? {};
    } catch (error) {
      // Only message and code cross to the page; class, stack and cause stay behind. A thrown
      // string becomes the message.
      const { message = String(error), code } = error as { message?: string; code?: string };
      throw Object.assign(new Error(message), code !== undefined && { code });
    }
  }

  async #listen(plugin: string, { eventName }: { eventName: string }, listener: Listener): Promise<string> {
    this.#write({ plugin, operation: 'addListener', argument: { eventName } });
    const id = crypto.randomUUID();
    this.#listeners.set(id, { name: `${plugin}.${eventName}`, listener });
    return id;
  }

  async #unlisten(plugin: string, { eventName, callbackId }: { eventName: string; callbackId: string }): Promise<void> {
    this.#write({ plugin, operation: 'removeListener', argument: { eventName } });
    this.#listeners.delete(callbackId);
  }

  #write(call: NativeCall): void {
    this.calls.push(call);
    // The oldest call goes first, and the array stays the same object for whoever holds it.
    if (this.calls.length > this.#keepCalls) this.calls.shift();
  }
}

/** Records cross the bridge as JSON text, so nothing but plain data arrives. */
function asData(value: unknown): unknown {
  // Undefined has no JSON text, and parsing it would throw. Inside records, undefined fields
  // vanish and dates become strings.
  return value === undefined ? undefined : JSON.parse(JSON.stringify(value));
}
