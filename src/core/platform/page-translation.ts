/**
 * A browser that translates the page puts something else in the place of each text, while React goes on with the texts that
 * it has made: it would fail when one of them goes, and whoever looks at the page would never see that one has changed.
 */

/** What stands on the page now for a node that was taken out of it */
const successors = new WeakMap<Node, Node>()

function findOnPage(node: Node): Node {
  let found = node
  for (let next = successors.get(node); next && !found.isConnected; next = successors.get(next)) found = next
  return found
}

const isTranslation = (node: Node | null): node is Node => node?.nodeName === 'FONT'

/** Some take a text out after they have put its translation beside it. */
function noteSuccessors({ removedNodes, addedNodes, previousSibling, nextSibling }: MutationRecord): void {
  for (const node of addedNodes) successors.delete(node)
  for (const node of removedNodes) {
    if (node.isConnected || !(node instanceof Text || isTranslation(node))) continue
    const [successor] = isTranslation(node)
      ? addedNodes
      : [...addedNodes, previousSibling, nextSibling].filter(isTranslation)
    if (!successor) continue
    successors.set(node, successor)
    if (node instanceof Text) changes.observe(node, { characterData: true })
  }
}

/** The new words come back onto the page, where they are translated again. */
const changes = new MutationObserver((records) => {
  for (const { target } of records) {
    const shown = findOnPage(target)
    if (shown !== target && shown.parentNode) shown.parentNode.replaceChild(target, shown)
  }
})

export function bearWithTranslation(): void {
  new MutationObserver((records) => records.forEach(noteSuccessors)).observe(document, {
    childList: true,
    subtree: true,
  })
  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.removeChild = function <T extends Node>(this: Node, child: T): T {
    const shown = child.parentNode === this ? child : findOnPage(child)
    if (shown.parentNode === this) removeChild.call(this, shown)
    return child
  }
  Node.prototype.insertBefore = function <T extends Node>(this: Node, node: T, next: Node | null): T {
    const shown = next && next.parentNode !== this ? findOnPage(next) : next
    return insertBefore.call(this, node, shown?.parentNode === this ? shown : null) as T
  }
}
