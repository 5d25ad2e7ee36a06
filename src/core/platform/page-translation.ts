/**
 * A browser that translates the page puts something else in the place of each text, while React goes on with the texts that
 * it has made: it would fail when one of them goes, and whoever looks at the page would never see that one has changed.
 */

/** What has come in the place of a text or, when the user wants to see the original, of a translation */
const successors = new WeakMap<Node, Node>()

function findOnPage(node: Node): Node {
  const successor = node.isConnected ? undefined : successors.get(node)
  return successor ? findOnPage(successor) : node
}

const isTranslation = (node: Node): boolean => node.nodeName === 'FONT'

/** Hears of all that changes, for some browsers don't say that they translate: it does next to nothing until then. */
const replacements = new MutationObserver((records) => {
  for (const { removedNodes, addedNodes, previousSibling } of records) {
    const node = removedNodes[0]
    // Some put the translation before the text, and then take that out.
    const successor = node && (addedNodes[0] ?? previousSibling)
    if (!successor || node.isConnected || !(isTranslation(node) || isTranslation(successor))) continue
    successors.set(node, successor)
    successors.delete(successor)
    changes.observe(node, { characterData: true })
  }
})

/** The new words come back onto the page, where they are translated again. */
const changes = new MutationObserver((records) => {
  for (const { target } of records) {
    const shown = findOnPage(target)
    if (shown !== target) shown.parentNode?.replaceChild(target, shown)
  }
})

export function bearWithTranslation(): void {
  replacements.observe(document, { childList: true, subtree: true })
  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.removeChild = function <T extends Node>(this: Node, child: T): T {
    const shown = findOnPage(child)
    if (shown.parentNode === this) removeChild.call(this, shown)
    return child
  }
  Node.prototype.insertBefore = function <T extends Node>(this: Node, node: T, next: Node | null): T {
    const shown = next && findOnPage(next)
    return insertBefore.call(this, node, shown?.parentNode === this ? shown : null) as T
  }
}
