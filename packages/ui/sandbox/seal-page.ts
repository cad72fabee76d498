// Removes WebRTC, which ignores the content security policy, and every way to get a new page that has it again. The
// mod's script can replace any global, so code that runs after `sealPage` uses only functions stored before.

const FRAMES = 'iframe, frame, object, embed'
/** Methods that parse shadow roots from markup, without calling `attachShadow`. */
const SHADOW_PARSERS = /HTMLUnsafe$|^(?:set|parse)HTML$|^write(?:ln)?$/

const unbound = <Self, Args extends unknown[], Result>(
  method: (this: Self, ...args: Args) => Result,
): ((self: Self, ...args: Args) => Result) => Function.prototype.call.bind(method)

const removeMembers = (owner: object, names: RegExp) => {
  for (const name of Object.getOwnPropertyNames(owner).filter((name) => names.test(name))) {
    Object.defineProperty(owner, name, { value: undefined, writable: false, configurable: false })
  }
}

/** A frame loads in a later task, so it is removed before its page runs. */
const removeInnerFrames = () => {
  const Observer = MutationObserver
  const observe = unbound(Observer.prototype.observe)
  const remove = unbound(Element.prototype.remove)
  const attachShadow = unbound(Element.prototype.attachShadow)
  const findInShadow = unbound<ShadowRoot, [string], Element | null>(DocumentFragment.prototype.querySelector)
  const findInPage = unbound<Document, [string], Element | null>(Document.prototype.querySelector)
  const observeOptions = Object.assign(Object.create(null), { childList: true, subtree: true })

  const blockFrames = <Root extends Node>(
    root: Root,
    find: (root: Root, selector: string) => Element | null,
  ) => {
    const removeFrames = () => {
      for (let frame = find(root, FRAMES); frame; frame = find(root, FRAMES)) remove(frame)
    }
    observe(new Observer(removeFrames), root, observeOptions)
    return root
  }

  blockFrames(document, findInPage)
  Element.prototype.attachShadow = function (init) {
    // A clone of the shadow root would not be guarded.
    return blockFrames(attachShadow(this, { ...init, clonable: false }), findInShadow)
  }
  for (const owner of [Element.prototype, ShadowRoot.prototype, Document.prototype, Document]) {
    removeMembers(owner, SHADOW_PARSERS)
  }
}

interface TrustedTypes {
  createPolicy(
    name: string,
    rules: Record<string, (text: string, type: string, sink: string) => string | null>,
  ): void
}

/**
 * Blocks "javascript:" URLs, whose result becomes a new page without any request. All other markup and scripts are
 * allowed.
 */
const refuseScriptAddresses = () =>
  (globalThis as { trustedTypes?: TrustedTypes }).trustedTypes?.createPolicy('default', {
    createHTML: (text) => text,
    createScriptURL: (text) => text,
    createScript: (text, _type, sink) => (sink === 'Location href' ? null : text),
  })

/**
 * Removes WebRTC, which ignores the content security policy, and every way to get it back. Call this before the mod's
 * code runs.
 */
export const sealPage = () => {
  removeMembers(globalThis, /^(?:webkit|moz)?RTC/)
  removeInnerFrames()
  refuseScriptAddresses()
}
