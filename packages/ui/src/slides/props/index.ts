export { moveEdits } from './edit-builders'
export { SlideProps } from './slide-props'
export { PROPS_COPY } from './texts'
