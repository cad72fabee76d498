import { DEVICE_METHODS, type SlidesMethods } from '@pelmoria/contract'

const devicesMay = (...methods: (keyof SlidesMethods)[]) => methods.every((name) => DEVICE_METHODS.has(name))

/** What the person's other devices may change in a deck. */
export const REMOTE_EDITING = {
  edit: devicesMay('slides.edit'),
  props: devicesMay('slides.batch', 'slides.assets', 'slides.addUpload'),
}
