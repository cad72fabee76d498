/** The shared texts of attachments. */
export const attachmentTexts = {
  attach: '파일 첨부',
  camera: '동영상 촬영',
  dropHere: '여기에 놓으면 첨부돼요',
  dropAsWords: '여기에 놓으면 입력창에 들어가요',

  pastedImages: '붙인 이미지',
  // The number is printed as passed, so a caller that holds a zero-based index has to add one for
  // the first image to read 1.
  pastedImage: (n: number) => `붙인 이미지 ${n}`,
  videoFrame: (at: string) => `영상 ${at} 장면`,
  removeImage: (n: number) => `이미지 ${n} 빼기`,
  attachedFiles: '첨부한 파일',
  removeFile: (name: string) => `${name} 빼기`,
  // Expects a percentage, not a fraction: 40 gives `올리는 중 40%`, while 0.4 would read as 0.4%.
  uploading: (pct: number) => `올리는 중 ${pct}%`,

  // `n` is the limit, not how many images were picked: a limit of 5 reads `이미지는 한 번에 5장까지예요`.
  imageTooMany: (n: number) => `이미지는 한 번에 ${n}장까지예요`,
  imageRead: '이미지를 읽지 못했어요 · 다시 붙여 주세요',
  imageTooBig: '이미지가 너무 커서 뺐어요 · 한 메시지에 담을 수 있는 크기를 넘었어요',
  videoRead: '영상을 읽지 못했어요 · 다시 찍거나 사진으로 보내 주세요',
  fileTooMany: (n: number) => `파일은 한 번에 ${n}개까지예요`,
  fileRead: '파일을 읽지 못했어요 · 다시 첨부해 주세요',
  fileTooBig: '파일이 너무 커서 뺐어요 · 한 메시지에 약 3.5MB까지 보낼 수 있어요',
  uploadTooBig: '파일이 너무 커서 뺐어요 · 500MB까지 보낼 수 있어요',
  uploadFailed: '파일을 PC로 올리지 못했어요 · 다시 첨부해 주세요',
  // The reason is shown word for word after the dot, so it must already be fit for a person to
  // read.
  uploadFailedWhy: (why: string) => `파일을 PC로 올리지 못했어요 · ${why}`,
  filesDropped: 'PC 앱이 옛 버전이라 파일이 같이 가지 않았어요 · PC의 pelmoria를 업데이트해 주세요',

  sentImage: (n: number) => `보낸 이미지 ${n}`,
  sentFile: (name: string) => `${name} 내려받기`,
  chatImageZoom: (name: string) => `${name} 크게 보기`,
  chatImageZoomFallback: '이미지',
  chatImageClose: '닫기',
} as const
