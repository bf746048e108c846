import { startApplication } from '@/shell/start-application'

// The one place that knows both the shell and the features above it: each adds here what `Features` asks for.
void startApplication({})
