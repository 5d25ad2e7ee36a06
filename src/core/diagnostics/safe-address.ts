/** What stands behind these lets whoever reads it into a document. */
const TOKEN_SEGMENT = /(\/(?:links|invites|invitationdetails|consumeinvitation|access\/(?:approve|reject))\/)[^/]+/g

/** An address fit for a report: without query and hash, which hold sign-in codes, and without share and invitation tokens. */
export function safeAddress(address: string): string {
  return address.replace(/[?#].*$/s, '').replace(TOKEN_SEGMENT, '$1:token')
}

/** The same for every address within a text. */
export function safeText(text: string): string {
  return text.replace(/(?:https?:\/\/|\/)[^\s"'<>]+/g, safeAddress)
}
