import { defineCheck } from '../check-definition'
import { HYGIENE_COPY } from '../hygiene/texts'

/** Clears idle build caches, offers to remove work trees that contain nothing unsaved, and warns of a full disk. */
const diskHygieneCheck = () => {
  /** The work trees whose removal card is still open. */
  const onCard = new Set<string>()
  return defineCheck({
    id: 'disk-hygiene',
    title: HYGIENE_COPY.title,
    schedule: '0 13 * * *',
    run: async (context) => (await import('../hygiene/run-hygiene')).runHygiene(context, onCard),
  })
}

export default diskHygieneCheck()
