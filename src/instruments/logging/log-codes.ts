import { BaseLogMap } from '@/base/log-codes'

/**
 * The codes that the application logs with. Below 1000 they name outcomes and events, from 1000 on failures; the
 * failures to start and to stop the same thing lie ten apart.
 */
export const LogMap = {
  ...BaseLogMap,
  APPLICATION_STOP: 9,
  FILE_EXPORT_START: 301,
  RECORDING_FILE_CREATED: 445,
  RECORDING_FILE_CLOSED: 446,
  START_PROBE_CHECK_FAILED: 1444,
  STOP_PROBE_CHECK_FAILED: 1454,
  UPDATE_SPECTRUM_FAILED: 1711,
  UPDATE_PROBE_CHECK_FAILED: 1712,
  SET_TOOLKIT_I18N_ERROR: 1851,

  // Not the numbers of the base table, which the probe check has here.
  START_RECORDING_FAILED: 1449,
  STOP_RECORDING_FAILED: 1459,
} as const
