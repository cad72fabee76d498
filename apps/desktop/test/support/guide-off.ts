/** For a page script: the first-run guide would lie over what tests press. Frames without an origin have no storage. */
export const GUIDE_OFF = `if (origin !== 'null') {
  localStorage.setItem('pelmoria.guide.v1', '{"off":true,"seen":[]}')
  dispatchEvent(new StorageEvent('storage', { key: 'pelmoria.guide.v1' }))
}`
