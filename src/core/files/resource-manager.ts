import { addBreadcrumb } from '../diagnostics/crash-reporting'
import { AlreadyExistsError, CancelledError, UnexpectedError } from '../errors'

export interface ResourceManagerOptions<R, Args extends unknown[]> {
  /** The kind of resource, for messages. */
  debugName: string
  get: (...args: Args) => R | Promise<R>
  free: (resource: R) => unknown
  /** In the unit of the budget; without it, every resource counts 1. */
  estimateSizeBytes?: (resource: R) => number
  /** What all resources together may take before those that nobody uses are freed. */
  maxBytes?: number
}

export interface ResourceEntry<R> {
  readonly key: string
  /** How many use it now. */
  references: number
  resourcePromise: Promise<R> | undefined
  resource: R | undefined
  sizeBytes: number
  lastUsedEpochMs: number
  freed: boolean
  /** Out of date: to be freed as soon as nobody uses it. */
  expired: boolean
  readonly freeListeners: (() => void)[]
}

/**
 * Keeps costly resources, such as decoded images, while somebody uses them, and afterwards as long as there is room.
 * Whoever calls `get` calls `release` once for it, also when loading failed.
 */
export function createResourceManager<R, Args extends unknown[] = []>({
  debugName,
  get: load,
  free,
  estimateSizeBytes,
  maxBytes = 0,
}: ResourceManagerOptions<R, Args>) {
  const entries = new Map<string, ResourceEntry<R>>()
  let totalBytes = 0

  const leaveBreadcrumb = (action: string, key: string) =>
    addBreadcrumb({ category: 'resourceManager', message: `${action} ${debugName} resource '${key}'` })

  function createEntry(key: string): ResourceEntry<R> {
    leaveBreadcrumb('Creating', key)
    const entry: ResourceEntry<R> = {
      key,
      references: 0,
      resourcePromise: undefined,
      resource: undefined,
      sizeBytes: 0,
      lastUsedEpochMs: 0,
      freed: false,
      expired: false,
      freeListeners: [],
    }
    entries.set(key, entry)
    return entry
  }

  function retain(key: string): ResourceEntry<R> {
    const entry = entries.get(key) ?? createEntry(key)
    entry.lastUsedEpochMs = Date.now()
    entry.references++
    return entry
  }

  function setSize(entry: ResourceEntry<R>, sizeBytes: number): void {
    totalBytes += sizeBytes - entry.sizeBytes
    entry.sizeBytes = sizeBytes
  }

  async function loadInto(entry: ResourceEntry<R>, args: Args): Promise<R> {
    const resource = await load(...args)
    if (entry.freed) {
      await free(resource)
      throw new CancelledError('CANCELLED_RESOURCE_MANAGER_GET', 'Cancelled as resource was already freed.')
    }
    entry.resource = resource
    setSize(entry, estimateSizeBytes?.(resource) ?? 1)
    evictInBackground()
    return resource
  }

  function get(key: string, ...args: Args): Promise<R> {
    const entry = retain(key)
    if (entry.resourcePromise) return entry.resourcePromise
    const promise = loadInto(entry, args)
    entry.resourcePromise = promise
    promise.catch(() => {
      // The next request tries again.
      if (entry.resourcePromise === promise && entry.resource === undefined) entry.resourcePromise = undefined
    })
    return promise
  }

  async function freeEntry(entry: ResourceEntry<R>): Promise<void> {
    leaveBreadcrumb('Freeing', entry.key)
    // Out of the map at once: whoever asks for the key now loads it anew.
    entries.delete(entry.key)
    totalBytes -= entry.sizeBytes
    entry.freed = true
    for (const tell of entry.freeListeners) tell()
    if (entry.resource !== undefined) await free(entry.resource)
    // The load frees what it brings itself, and tells those who wait for it.
    else await entry.resourcePromise?.catch(() => undefined)
  }

  const isFreeable = (entry: ResourceEntry<R>): boolean => entry.references <= 0 && entries.get(entry.key) === entry

  async function freeUnusedResources(extraBytes = 0): Promise<void> {
    const isOver = () => totalBytes + extraBytes > maxBytes
    if (!isOver()) return
    const unused = [...entries.values()].filter(isFreeable).sort((a, b) => a.lastUsedEpochMs - b.lastUsedEpochMs)
    for (const entry of unused) {
      if (!isOver()) return
      // Somebody may have come for it while the one before was freed.
      if (!isFreeable(entry)) continue
      await freeEntry(entry)
      leaveBreadcrumb('Destroying', entry.key)
    }
  }

  function evictInBackground(): void {
    freeUnusedResources().catch((failure) => console.error(`Freeing ${debugName} resources failed`, failure))
  }

  async function release(key: string): Promise<void> {
    const entry = entries.get(key)
    if (!entry) return
    entry.references--
    UnexpectedError.assertSentry(
      entry.references >= 0,
      `Resource with key '${key} reference count is negative (${entry.references}) meaning it was freed more times than it was retained.  Check your useEffects!`,
    )
    if (entry.references <= 0 && entry.resource === undefined && !entry.resourcePromise) entries.delete(key)
    if (entry.expired && isFreeable(entry)) await freeEntry(entry)
    await freeUnusedResources()
  }

  async function expire(key: string): Promise<void> {
    const entry = entries.get(key)
    if (!entry) return
    entry.expired = true
    if (isFreeable(entry)) await freeEntry(entry)
  }

  return {
    get,
    /** Keeps the resource without loading it; returns the function that lets it go. */
    preventRelease(key: string): () => void {
      retain(key)
      let isReleased = false
      return () => {
        if (isReleased) return
        isReleased = true
        release(key).catch((failure) => console.error(`Freeing ${debugName} resources failed`, failure))
      }
    },
    release,
    /** Takes in a resource that is made already. Nobody holds it yet. */
    dangerouslyInsertResource(key: string, resource: R): ResourceEntry<R> {
      if (entries.has(key)) {
        throw new AlreadyExistsError('ALREADY_EXISTS_RESOURCE', `${debugName} resource already exists with key: ${key}`)
      }
      const entry = createEntry(key)
      entry.lastUsedEpochMs = Date.now()
      entry.resource = resource
      entry.resourcePromise = Promise.resolve(resource)
      setSize(entry, estimateSizeBytes?.(resource) ?? 0)
      evictInBackground()
      return entry
    },
    /** Frees the resource once nobody uses it any more; whoever asks for the key then loads it anew. */
    expire,
    /** Resolves when nobody uses what is out of date any more. */
    async whenCurrent(key: string): Promise<void> {
      const entry = entries.get(key)
      if (entry?.expired) await new Promise<void>((resolve) => entry.freeListeners.push(resolve))
    },
    async expireAll(): Promise<void> {
      await Promise.all([...entries.keys()].map(expire))
    },
    /** Frees the resource even while somebody uses it. */
    async dangerouslyFreeResource(key: string): Promise<void> {
      const entry = entries.get(key)
      if (entry) return freeEntry(entry)
      UnexpectedError.assertSentry(
        false,
        `Tried to dangerouslyFreeResource with key '${key}' but resource didn't exist.`,
        { availableResourceKeys: [...entries.keys()] },
      )
    },
    /** Makes room for so many more bytes, the resources first that nobody has used for the longest time. */
    freeUnusedResources,
    /** Frees all that nobody uses; tells whether there was anything. */
    async forceFreeUnusedResources(): Promise<boolean> {
      let hasFreed = false
      for (const entry of [...entries.values()]) {
        if (!isFreeable(entry)) continue
        await freeEntry(entry)
        hasFreed = true
      }
      return hasFreed
    },
    async reestimateSizeBytes(key: string): Promise<void> {
      const entry = entries.get(key)
      if (entry?.resource === undefined || !estimateSizeBytes) return
      setSize(entry, estimateSizeBytes(entry.resource))
      await freeUnusedResources()
    },
    getTotalBytes: () => totalBytes,
    /** All that are kept, used or not. */
    retainedCount: () => entries.size,
    logResources(): void {
      console.log('Using', totalBytes, 'bytes of', maxBytes, 'bytes.')
      console.table(Object.fromEntries([...entries].map(([key, { references }]) => [key, { references }])))
    },
  }
}
