export { defaultStepRun, type InstallStep, installEnv, type StepRun } from './step-run'
export { defaultUv, envPython, FROM_PYPI, PYPI, readyLine, uvSteps } from './uv'
