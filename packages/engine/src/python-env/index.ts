export { defaultStepRun, type InstallStep, installEnv, type StepRun } from './step-run'
export { defaultUv, envPython, PYPI, readyLine, uvSteps } from './uv'
