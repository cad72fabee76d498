/**
 * Turns byte counts into short texts, with a decimal below 10 KB and from 1 MB.
 */
const KB = 1024
const MB = KB * 1024

export const formatBytes = (bytes: number): string => {
  if (bytes < KB) return `${bytes} B`
  if (bytes < MB) return `${(bytes / KB).toFixed(bytes < 10 * KB ? 1 : 0)} KB`
  return `${(bytes / MB).toFixed(1)} MB`
}
