export { registerSlidesIpc } from './slides-channels'
