/**
 * Page script that switches off the first-run guide, which would cover what tests click. Frames without an origin have
 * no storage.
 */
export const GUIDE_OFF = `if (origin !== 'null') {
  localStorage.setItem('pelmoria.guide.v1', '{"off":true,"seen":[]}')
  dispatchEvent(new StorageEvent('storage', { key: 'pelmoria.guide.v1' }))
}`
