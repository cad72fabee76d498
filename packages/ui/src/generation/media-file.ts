export const isVideoFile = (file: string): boolean => /\.(mp4|mov|webm)$/i.test(file)

export const isAudioFile = (file: string): boolean => /\.(mp3|wav|m4a|ogg)$/i.test(file)

/** Whether the file is a stored result, and a picture. */
export const isResultPicture = (file: string): boolean =>
  file.startsWith('results/') && !isVideoFile(file) && !isAudioFile(file)
