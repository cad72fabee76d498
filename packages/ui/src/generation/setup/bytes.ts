const MB = 1024 ** 2
const GB = 1024 ** 3
const TB = 1024 ** 4

/** Formats a size in whole megabytes (at least one), or as gigabytes or terabytes with one decimal. */
export const sizeText = (size: number): string => {
  if (size >= TB) return `${(size / TB).toFixed(1)}TB`
  if (size >= GB) return `${(size / GB).toFixed(1)}GB`
  return `${Math.max(1, Math.round(size / MB))}MB`
}
