export { afterMoves, moveEdits, type SelectionChange } from './edit-builders'
export { PICTURE_TYPES } from './picture-props'
export { SlideProps } from './slide-props'
export { PROPS_COPY } from './texts'
