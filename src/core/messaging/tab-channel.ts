import { newUuid } from '../values/ids'
import { sharedName } from './visit'

export interface TabChannelMessage<T = unknown> {
  type: string
  value?: T
  /** Names the tab that sent it. */
  fromTab: string
}

/** The event is missing on a message that a tab sends to itself. */
export type ReceivedTabMessage<T = unknown> = TabChannelMessage<T> & { nativeEvent?: MessageEvent }
type Listener<T> = (message: ReceivedTabMessage<T>) => void

const channelTabId = newUuid()

/** Messages between the tabs of the application; `Messages` names the value of each type. */
export function createTabChannel<Messages extends object = Record<string, unknown>>(
  name: string,
  { emitToSelf = false }: { emitToSelf?: boolean } = {},
) {
  type Type = keyof Messages & string
  const channel = new BroadcastChannel(sharedName(name))
  const listeners = new Map<string, readonly Listener<never>[]>()

  // Lists are replaced, never changed: a listener that leaves while a message is delivered makes no other one miss it.
  function deliver(message: ReceivedTabMessage): void {
    for (const listener of listeners.get(message.type) ?? []) listener(message as never)
  }
  channel.addEventListener('message', (nativeEvent: MessageEvent<TabChannelMessage>) =>
    deliver({ ...nativeEvent.data, nativeEvent }),
  )

  function off<K extends Type>(type: K, listener: Listener<Messages[K]>): void {
    const list = listeners.get(type) ?? []
    const position = list.indexOf(listener)
    if (position >= 0) listeners.set(type, list.toSpliced(position, 1))
  }

  function on<K extends Type>(type: K, listener: Listener<Messages[K]>): () => void {
    listeners.set(type, [...(listeners.get(type) ?? []), listener])
    return () => off(type, listener)
  }

  function onOnceFiltered<K extends Type>(
    type: K,
    isWanted: (message: ReceivedTabMessage<Messages[K]>) => boolean,
    listener: Listener<Messages[K]>,
  ): () => void {
    const remove = on(type, (message) => {
      if (!isWanted(message)) return
      remove()
      listener(message)
    })
    return remove
  }

  return {
    on,
    off,
    emit<K extends Type>(type: K, value?: Messages[K]): void {
      const message: TabChannelMessage = { type, value, fromTab: channelTabId }
      channel.postMessage(message)
      if (emitToSelf) deliver(message)
    },
    /** Calls the listener for the first message that passes the test, and never again. */
    onOnceFiltered,
    onOnce: <K extends Type>(type: K, listener: Listener<Messages[K]>) => onOnceFiltered(type, () => true, listener),
  }
}
