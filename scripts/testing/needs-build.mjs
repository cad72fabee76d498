// Fails each end-to-end test file before its tests when `PELMORIA_BUILD` is unset, since
// `roadBuild` only logs a failed build.
if (!process.env.PELMORIA_BUILD)
  throw new Error('The application could not be built; the reason stands above.')
