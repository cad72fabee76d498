import { clustersOf, visibleCluster } from '@pelmoria/contract'

/** How many characters fit on a small display. */
const LINE_MAX = 40

const joinVisible = (clusters: string[]): string =>
  clusters
    .filter((cluster) => visibleCluster(cluster))
    .join('')
    .replace(/\s+/g, ' ')
    .trim()

/** Removes invisible characters. Repeats this, since a removal can join the neighbours to another invisible one. */
const withoutInvisible = (text: string): string => {
  const joined = joinVisible(clustersOf(text))
  return joined === text ? text : withoutInvisible(joined)
}

/** Removes invisible code points from a character. */
const visiblePart = (cluster: string): string =>
  visibleCluster(cluster) ? cluster : cluster.replace(/[\p{DI}\u2800]/gu, '')

/** A text as one short line without invisible characters. */
export const glassLine = (text: string, max = LINE_MAX): string => {
  const line = withoutInvisible(
    clustersOf(text.replace(/[\r\n\t]+/g, ' '))
      .map(visiblePart)
      .join(''),
  )
  const clusters = clustersOf(line)
  return clusters.length <= max ? line : withoutInvisible(`${clusters.slice(0, max - 1).join('')}…`)
}
