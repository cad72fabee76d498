/*
 * Labels a meeting's speakers by comparing their voice embeddings with the known voice profiles.
 * Each profile that has vectors is reduced to one mean vector, and the closest one at or above the
 * threshold gives its id and label. Any other speaker gets a numbered label and a null
 * `profileId`. The profiles and clusters passed in stay unchanged.
 */
import type { LabelledCluster, SpeakerCluster } from '@pelmoria/contract'
import { MINUTES_COPY } from '../minutes/texts'
import { cosine, meanEmbedding } from './vectors'

/** The minimum cosine similarity for an automatic match. */
const PROFILE_MATCH_THRESHOLD = 0.5

export const SELF_LABEL = '나'

/** The part of a voice profile that matching needs. */
export interface KnownVoice {
  id: string
  name: string
  isMe?: boolean
  vectors: readonly { v: readonly number[] }[]
}

export const profileLabel = ({ isMe, name }: Pick<KnownVoice, 'isMe' | 'name'>): string =>
  isMe ? SELF_LABEL : name

/** Finds the voice profile for each speaker. Several speakers can get the same one. */
const matchClustersToProfiles = (
  clusters: readonly SpeakerCluster[],
  profiles: readonly KnownVoice[],
  threshold = PROFILE_MATCH_THRESHOLD,
): Map<number, string> => {
  const centroids = profiles
    .filter(({ vectors }) => vectors.length > 0)
    .map(({ id, vectors }) => ({ id, centroid: meanEmbedding(vectors.map(({ v }) => v)) }))
  const matched = new Map<number, string>()
  for (const { speaker, embedding } of clusters) {
    // A null or empty embedding leaves the speaker out of the map, which `labelClusters` reads as
    // no match.
    if (!embedding?.length) continue
    const scored = centroids.map(({ id, centroid }) => ({ id, score: cosine(embedding, centroid) }))
    // The sort is stable, so of equal scores the profile listed first wins. `best` is undefined
    // when no profile has vectors.
    const [best] = scored.sort((a, b) => b.score - a.score)
    if (best && best.score >= threshold) matched.set(speaker, best.id)
  }
  return matched
}

export const labelClusters = (
  clusters: readonly SpeakerCluster[],
  profiles: readonly KnownVoice[],
): LabelledCluster[] => {
  const matched = matchClustersToProfiles(clusters, profiles)
  return clusters.map((cluster) => {
    const profile = profiles.find(({ id }) => id === matched.get(cluster.speaker))
    return profile
      ? { ...cluster, profileId: profile.id, label: profileLabel(profile), autoMatched: true }
      : { ...cluster, profileId: null, label: MINUTES_COPY.speaker(cluster.speaker) }
  })
}
