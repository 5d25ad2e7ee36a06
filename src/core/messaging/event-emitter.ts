type Listener<Payload> = (payload: Payload) => void

/** `Events` names the payload of each event type. */
export interface EventEmitter<Events extends object = Record<string, unknown>> {
  /** Returns a function that removes this subscription again. */
  on<Type extends keyof Events>(type: Type, listener: Listener<Events[Type]>): () => void
  off<Type extends keyof Events>(type: Type, listener: Listener<Events[Type]>): void
  emit<Type extends keyof Events>(type: Type, payload: Events[Type]): void
  dispatchEvent<Type extends keyof Events>(event: Events[Type] & { type: Type }): void
  addEventListener: EventEmitter<Events>['on']
  removeEventListener: EventEmitter<Events>['off']
}

export function createEventEmitter<Events extends object = Record<string, unknown>>(): EventEmitter<Events> {
  // Lists are replaced, never changed: whoever subscribes or leaves during an emit counts from the next one.
  const listeners: { [Type in keyof Events]?: readonly Listener<Events[Type]>[] } = Object.create(null)

  const emitter: EventEmitter<Events> = {
    on(type, listener) {
      listeners[type] = [...(listeners[type] ?? []), listener]
      return () => emitter.off(type, listener)
    },
    off(type, listener) {
      const list = listeners[type]
      const position = list?.indexOf(listener) ?? -1
      if (!list || position < 0) return
      if (list.length === 1) delete listeners[type]
      else listeners[type] = list.toSpliced(position, 1)
    },
    emit(type, payload) {
      for (const listener of listeners[type] ?? []) listener(payload)
    },
    dispatchEvent(event) {
      emitter.emit(event.type, event)
    },
    addEventListener: (type, listener) => emitter.on(type, listener),
    removeEventListener: (type, listener) => emitter.off(type, listener),
  }
  return emitter
}
