export { SlidePresent } from './slide-present'
