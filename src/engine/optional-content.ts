import { derivedId, newId } from '@/core/values/ids'
import type { ObjectStore } from './objects/object-store'
import { name, PdfDictionary, type PdfInput, type PdfValue } from './objects/values'

/** Survives renumbering, unlike an object number. */
export const LAYER_ID = '__QLOcgUniqueId'

/** Of the layer that one variant of a sheet shows and another hides, the second one to come */
const otherId = (id: string) => derivedId(`other ${id}`)

/** One layer of the file. */
export class EngineLayerGroup {
  constructor(
    private readonly content: OptionalContent,
    readonly dictionary: PdfDictionary,
  ) {}

  /** Undefined until `giveIds` has run for a file that came without. */
  get id(): string | undefined {
    return this.dictionary.text(LAYER_ID)
  }

  get name(): string | undefined {
    return this.dictionary.text('Name')
  }

  set name(value: string) {
    // Programs write the same text in several forms.
    if (value !== this.name) this.dictionary.set('Name', value)
  }

  /** How the layer starts out when the file is opened. */
  get isVisible(): boolean {
    return this.content.startState(this.dictionary)
  }

  set isVisible(visible: boolean) {
    this.content.setStartState(this.dictionary, visible)
  }

  get isExported(): boolean {
    return this.content.rule(this.dictionary, 'Export') !== false
  }

  set isExported(exported: boolean) {
    if (exported !== this.isExported) this.content.setRule(this.dictionary, 'Export', exported ? undefined : false)
  }

  /** Undefined for a layer that is printed as it is shown. */
  get isPrinted(): boolean | undefined {
    return this.content.rule(this.dictionary, 'Print')
  }

  set isPrinted(printed: boolean) {
    if (printed !== this.isPrinted) this.content.setRule(this.dictionary, 'Print', printed)
  }
}

/** What others may do with a layer, whether it is shown or not. */
type LayerEvent = 'Print' | 'Export'

/** A place in the layer tree: a layer, a heading, or both. */
export interface LayerNode {
  readonly title?: string
  readonly group?: EngineLayerGroup
  readonly children: LayerNode[]
}

/** The layers of a document. */
export class OptionalContent {
  private readonly groupOf = new Map<PdfDictionary, EngineLayerGroup>()
  /** The user has decided whether they are seen, on whichever pages. */
  private readonly added = new Set<PdfDictionary>()

  constructor(private readonly store: ObjectStore) {}

  private get properties(): PdfDictionary | undefined {
    return this.store.catalog.dictionary('OCProperties')
  }

  private get config(): PdfDictionary | undefined {
    return this.properties?.dictionary('D')
  }

  private wrap(dictionary: PdfDictionary): EngineLayerGroup {
    const group = this.groupOf.get(dictionary) ?? new EngineLayerGroup(this, dictionary)
    this.groupOf.set(dictionary, group)
    return group
  }

  get groups(): EngineLayerGroup[] {
    return [...new Set(this.properties?.dictionaries('OCGs'))].map((dictionary) => this.wrap(dictionary))
  }

  /** Those that were removed, too: pages that come later may bring them again. */
  get everKnown(): EngineLayerGroup[] {
    return [...new Set([...this.groups, ...this.groupOf.values()])]
  }

  find(id: string | null | undefined): EngineLayerGroup | undefined {
    return id ? this.groups.find((group) => group.id === id) : undefined
  }

  findByDictionary(dictionary: PdfDictionary | undefined): EngineLayerGroup | undefined {
    return this.groups.find((group) => group.dictionary === dictionary)
  }

  /**
   * Layers that came without a lasting id get one that follows from the file: whoever opens it gives the same, so it needn't
   * be written for that.
   */
  giveIds(file: string): void {
    for (const [index, { id, name: title, dictionary }] of this.groups.entries()) {
      if (!id) dictionary.set(LAYER_ID, derivedId(`${file}/${index}/${title}`))
    }
  }

  /** Layers that the tree leaves out are not part of it: viewers don't list them either. */
  get tree(): LayerNode[] {
    const known = new Set(this.properties?.dictionaries('OCGs'))
    const read = (list: readonly PdfValue[], depth: number): LayerNode[] => {
      const nodes: LayerNode[] = []
      for (const entry of list) {
        if (entry instanceof PdfDictionary) {
          if (known.has(entry)) nodes.push({ group: this.wrap(entry), children: [] })
        } else if (Array.isArray(entry) && depth < 50) {
          // A list holds the children of what stands before it, or begins with a heading of its own.
          const [first, ...rest] = entry as readonly PdfValue[]
          if (typeof first === 'string') nodes.push({ title: first, children: read(rest, depth + 1) })
          else {
            const children = read(entry as readonly PdfValue[], depth + 1)
            const parent = nodes.at(-1)
            if (parent) parent.children.push(...children)
            else nodes.push(...children)
          }
        }
      }
      return nodes
    }
    return read(this.config?.list('Order') ?? [], 0)
  }

  set tree(nodes: readonly LayerNode[]) {
    const write = (list: readonly LayerNode[]): PdfInput[] =>
      list.flatMap((node): PdfInput[] => {
        if (node.group) {
          return node.children.length ? [node.group.dictionary, write(node.children)] : [node.group.dictionary]
        }
        return [[node.title ?? '', ...write(node.children)]]
      })
    this.needConfig().set('Order', write(nodes))
  }

  private needConfig(): PdfDictionary {
    const { catalog } = this.store
    if (!this.properties) catalog.set('OCProperties', this.store.add({ OCGs: [], D: { Order: [] } }))
    if (!this.config) this.properties?.set('D', { Order: [] })
    const config = this.config
    if (!config) throw new Error('The document takes no layers')
    return config
  }

  /** Makes a layer that the tree doesn't list yet. */
  add(title: string, id = newId()): EngineLayerGroup {
    const dictionary = this.store.add({ Type: name('OCG'), Name: title, [LAYER_ID]: id })
    this.added.add(dictionary)
    return this.adopt(dictionary)
  }

  /**
   * What stands for layers of another document here. Variants of one sheet have the same ones, but what is hidden in one and
   * shown in the other isn't one layer: else a page would lack what only the other one had hidden.
   */
  findTwins(others: readonly EngineLayerGroup[]): ReadonlyMap<EngineLayerGroup, EngineLayerGroup> {
    const known = new Map(this.groups.map((group) => [group.id, group]))
    known.delete(undefined)
    const twins = new Map<EngineLayerGroup, EngineLayerGroup>()
    if (!known.size) return twins
    for (const other of others) {
      const candidates = other.id ? [known.get(other.id), known.get(otherId(other.id))] : []
      const twin = candidates.find(
        (group) => group && (this.added.has(group.dictionary) || group.isVisible === other.isVisible),
      )
      if (twin) twins.set(other, twin)
    }
    return twins
  }

  /** Gives a layer that comes with a page an id and a name of its own, if another one has them already. */
  tellApart(dictionary: PdfDictionary) {
    const { id, name: title } = this.wrap(dictionary)
    if (!id || !this.find(id)) return
    const names = new Set(this.groups.map((group) => group.name))
    let copy = 2
    while (names.has(`${title} (${copy})`)) copy++
    dictionary.set(LAYER_ID, otherId(id))
    dictionary.set('Name', `${title} (${copy})`)
  }

  /** Lists a layer that came with a page of another document. */
  adopt(dictionary: PdfDictionary, visible = true): EngineLayerGroup {
    this.needConfig()
    const groups = this.properties?.dictionaries('OCGs') ?? []
    if (!groups.includes(dictionary)) this.properties?.set('OCGs', [...groups, dictionary])
    const group = this.wrap(dictionary)
    if (!visible || !group.isVisible) group.isVisible = visible
    return group
  }

  /** Lists layers that came with pages as their own document does; `twinOf` finds what stands for them here. */
  adoptTree(source: readonly LayerNode[], twinOf: (group: EngineLayerGroup) => EngineLayerGroup | undefined) {
    const { tree } = this
    const listed = new Map<EngineLayerGroup, LayerNode>()
    const note = (nodes: readonly LayerNode[]) => {
      for (const node of nodes) {
        if (node.group) listed.set(node.group, node)
        note(node.children)
      }
    }
    note(tree)
    let hasGrown = false
    const adopt = ({ title, group, children }: LayerNode): LayerNode[] => {
      const inner = children.flatMap(adopt)
      const own = group && twinOf(group)
      const known = own && listed.get(own)
      hasGrown ||= own !== undefined && !known
      if (known) known.children.push(...inner)
      else if (own) return [{ group: own, children: inner }]
      else if (group || !inner.length) return inner
      else return [{ ...(title && { title }), children: inner }]
      return []
    }
    tree.push(...source.flatMap(adopt))
    if (hasGrown) this.tree = tree
  }

  startState(dictionary: PdfDictionary): boolean {
    const config = this.config
    const states = (key: string) => config?.dictionaries(key).includes(dictionary)
    return config?.name('BaseState') === 'OFF' ? states('ON') === true : states('OFF') !== true
  }

  setStartState(dictionary: PdfDictionary, visible: boolean) {
    const viewed = this.rule(dictionary, 'View') ?? visible
    if (this.startState(dictionary) === visible && viewed === visible) return
    const config = this.needConfig()
    for (const [key, belongs] of [
      ['ON', visible && config.name('BaseState') === 'OFF'],
      ['OFF', !visible],
    ] as const) {
      const others = config.dictionaries(key).filter((other) => other !== dictionary)
      if (belongs) config.set(key, [...others, dictionary])
      else if (config.has(key)) config.set(key, others)
    }
    // Some viewers let this key win over the state above.
    dictionary.dictionary('Usage')?.remove('View')
  }

  rule(dictionary: PdfDictionary, event: LayerEvent | 'View'): boolean | undefined {
    const state = dictionary.dictionary('Usage')?.dictionary(event)?.name(`${event}State`)
    return state === undefined ? undefined : state !== 'OFF'
  }

  setRule(dictionary: PdfDictionary, event: LayerEvent, isOn: boolean | undefined) {
    if (isOn === undefined && this.rule(dictionary, event) === undefined) return
    const state = isOn === undefined ? undefined : { [`${event}State`]: name(isOn ? 'ON' : 'OFF') }
    dictionary.set('Usage', { ...dictionary.dictionary('Usage')?.fields(), [event]: state })
    this.setFollowed(dictionary, event, isOn !== undefined)
  }

  private followedRule(event: LayerEvent): PdfDictionary | undefined {
    return this.config?.dictionaries('AS').find((rule) => rule.name('Event') === event)
  }

  /** Programs follow a layer's rule only if the document lists it for the event. */
  private setFollowed(dictionary: PdfDictionary, event: LayerEvent, isFollowed: boolean) {
    const followed = this.followedRule(event)
    const others = followed?.dictionaries('OCGs').filter((other) => other !== dictionary) ?? []
    if (followed) followed.set('OCGs', isFollowed ? [...others, dictionary] : others)
    else if (isFollowed) {
      const config = this.needConfig()
      const rule = { Event: name(event), Category: [name(event)], OCGs: [dictionary] }
      config.set('AS', [...config.dictionaries('AS'), rule])
    }
  }

  /** For a layer that came from another document, where `original` stands for it. */
  followRulesOf(source: OptionalContent, original: PdfDictionary, dictionary: PdfDictionary) {
    for (const event of ['Print', 'Export'] as const) {
      if (source.followedRule(event)?.dictionaries('OCGs').includes(original)) {
        this.setFollowed(dictionary, event, true)
      }
    }
  }

  /** The layers that are switched off when the file is opened. */
  get switchedOff(): ReadonlySet<PdfDictionary> {
    const { config } = this
    if (config?.name('BaseState') !== 'OFF') return new Set(config?.dictionaries('OFF'))
    const on = new Set(config.dictionaries('ON'))
    return new Set(this.properties?.dictionaries('OCGs').filter((dictionary) => !on.has(dictionary)))
  }

  /** Takes a layer out of the lists. What lies on it stays and is shown always. */
  remove(group: EngineLayerGroup) {
    const { properties, config } = this
    if (!properties) return
    const without = (list: readonly PdfValue[]): PdfInput[] =>
      list.flatMap((entry, index): PdfInput[] => {
        if (entry === group.dictionary) return []
        if (!Array.isArray(entry)) return [entry]
        const children = without(entry as readonly PdfValue[])
        // Only the heading is left.
        if (children.length === 1 && typeof children[0] === 'string') return []
        // Children of the removed layer move up to its place.
        return list[index - 1] === group.dictionary ? children : [children]
      })
    properties.set(
      'OCGs',
      properties.dictionaries('OCGs').filter((other) => other !== group.dictionary),
    )
    for (const key of ['Order', 'ON', 'OFF', 'Locked', 'RBGroups']) {
      const list = config?.list(key)
      if (list) config?.set(key, without(list))
    }
    for (const usage of config?.dictionaries('AS') ?? []) {
      const list = usage.list('OCGs')
      if (list) usage.set('OCGs', without(list))
    }
    // Content that names an unlisted layer is shown always, unless the layer itself says otherwise.
    group.dictionary.remove('Usage')
  }
}
