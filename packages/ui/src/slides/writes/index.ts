export { RenameTrail } from './rename-trail'
export { type EditorMode, type SlideResult, type SlideWrites, useSlideWrites } from './slide-writes'
export { WRITE_COPY } from './texts'
export { useCurrentSlide } from './use-current-slide'
