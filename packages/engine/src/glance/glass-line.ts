import { clustersOf, visibleCluster } from '@pelmoria/contract'

/** What a small display can hold of a line. */
const LINE_MAX = 40

const joinVisible = (clusters: string[]): string =>
  clusters
    .filter((cluster) => visibleCluster(cluster))
    .join('')
    .replace(/\s+/g, ' ')
    .trim()

/** What is left without a character may join its neighbours to another one that is not seen. */
const settle = (text: string): string => {
  const settled = joinVisible(clustersOf(text))
  return settled === text ? text : settle(settled)
}

/** The seen part of a character that hides something. */
const visiblePart = (cluster: string): string =>
  visibleCluster(cluster) ? cluster : cluster.replace(/[\p{DI}\u2800]/gu, '')

/** A text as one short line that shows all it holds. */
export const glassLine = (text: string, max = LINE_MAX): string => {
  const line = settle(
    clustersOf(text.replace(/[\r\n\t]+/g, ' '))
      .map(visiblePart)
      .join(''),
  )
  const clusters = clustersOf(line)
  return clusters.length <= max ? line : settle(`${clusters.slice(0, max - 1).join('')}…`)
}
