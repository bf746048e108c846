/*
 * Builds the command texts that switch a spectrum or probe check measurement on and off; nothing
 * is sent from here. The two exported getters refuse what can't measure by throwing, choose the
 * settings lines by instrument type, and pass them to one of two helpers. The helper frames them
 * with its opening and closing commands and adds the stop script that belongs to them, so start
 * and stop have to be changed together.
 */
import type { FamilyId } from '@/commands/types'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { isCurrentMeterModel } from '@/instruments/planning-types/predicates'

/** One command a line. */
export interface Scripts {
  start: string
  stop: string
}

/**
 * Both go into the command as they stand: MEDIUM and 1024 give `BW="MEDIUM",NFFT=1024,DEC=0`.
 */
interface SpectrumChoices {
  bandWidth: string
  numberOfFrequencyBins: number
}

export const fftSizeOptions = [256, 512, 1024, 2048]

/** A family that is missing here measures with the bandwidth that was chosen last. */
export const spectrumBandwidths: Partial<Record<FamilyId, string[]>> = {
  ondrel2: ['NARROW', 'BROAD', 'ULTRA', 'MEDIUM', 'FULL'],
  welm2: ['NARROW', 'BROAD', 'ULTRA'],
  pellix2: ['NARROW', 'BROAD', 'ULTRA'],
}

/** By head frequency in kHz: the settings of the average and of the burst. */
const welm2Profiles: Partial<Record<number, string[]>> = {
  1000: [
    'SETAVG,NC=60,CS=0.50,BD=0.30,CY="ENU",PL=-100.0,AI=60,VP=0.000,VR=2.50,DF=3,NPING=60,NB=3,CH=0,MUX=0,BW="NARROW",ALTI=0,BT=0,ICE=0,ALTISTART=0.10,ALTIEND=30.00,RAWALTI=0',
    'SETBURST,NC=40,NB=3,CS=0.500,BD=0.300,CY="BEAM",PL=0.0,SR=1,NS=3600,VR=3.00,VP=0.000,DF=3,NPING=0,CH=0,ALTI=1,VR5=3.00,BT=0,DISV=0,ECHO=0,RAWALTI=1,ALTISTART=1,ALTIEND=30.00,HR=0,HR5=0',
  ],
  600: [
    'SETAVG,NC=30,CS=2.00,BD=0.30,CY="ENU",PL=-100.0,AI=60,VP=0.000,VR=2.50,DF=3,NPING=60,NB=3,CH=0,MUX=0,BW="NARROW",ALTI=0,BT=0,ICE=0,ALTISTART=0.50,ALTIEND=70.00,RAWALTI=0',
    'SETBURST,NC=70,NB=3,CS=1.000,BD=0.300,CY="BEAM",PL=0.0,SR=1,NS=3600,VR=5.00,VP=0.000,DF=3,NPING=0,CH=0,ALTI=1,VR5=3.00,BT=0,DISV=0,ECHO=0,RAWALTI=1,ALTISTART=1.00,ALTIEND=77.84,HR=0,HR5=0',
  ],
  400: [
    'SETAVG,NC=39,CS=2.50,BD=1.00,CY="BEAM",PL=-100.0,AI=60,VP=0.000,VR=2.50,DF=3,NPING=60,NB=3,CH=0,MUX=0,BW="NARROW",ALTI=0,BT=0,ICE=0,ALTISTART=0.50,ALTIEND=100.00,RAWALTI=0',
    'SETBURST,NC=49,NB=3,CS=2.000,BD=1.000,CY="BEAM",PL=0.0,SR=1,NS=3600,VR=2.50,VP=0.000,DF=3,NPING=0,CH=0,ALTI=1,VR5=1.25,BT=0,DISV=0,ECHO=0,RAWALTI=1,ALTISTART=1.00,ALTIEND=110.50,HR=0,HR5=0',
  ],
}

/** `baudRate` is that of a serial link, and undefined for any other. */
export const isFastEnough = (baudRate: number | undefined) => baudRate === undefined || baudRate >= 115_200

/**
 * Leaving out `baudRate` counts as a link that isn't serial and passes. At 57600 it throws, at
 * 115200 it goes on. Both refusals come before the type is looked at.
 */
export function getSpectrumScripts(instrument: Instrument, choices: SpectrumChoices, baudRate?: number): Scripts {
  if (instrument.isVirtual) throw new Error('Virtual instrument does not support spectrum.')
  if (!isFastEnough(baudRate)) throw new Error('Baud rate too low to run spectrum analyzer.')
  const spectrum = `BW="${choices.bandWidth}",NFFT=${choices.numberOfFrequencyBins},DEC=0`

  switch (instrument.type) {
    case 'ondrel2':
    case 'horizontalProfiler2D': {
      const beams = instrument.type === 'ondrel2' ? 'NB=3,CH=123' : 'NB=2,CH=12'
      // The predicate reads the id from a `value` property, hence the wrapping of the plain id.
      const cells = isCurrentMeterModel({ id: { value: instrument.id } }) ? 1 : 20
      return profilerScripts(
        `SETSPECTRUM,EN=1,${spectrum},${beams}`,
        `SETAVG,PL=-100,DF=3,AI=1,NPING=1,NC=${cells}`,
        'SETPLAN,SO=1,MIAVG=1',
      )
    }
    case 'welm2': {
      const { boardConfig } = instrument.config.value as { boardConfig?: { headFrequency?: number } }
      // With no head frequency known this is 0, which has no profile, so the start is refused
      // instead of sending `FREQ=0`.
      const kiloHertz = boardConfig?.headFrequency ?? 0
      const profiles = welm2Profiles[kiloHertz]
      if (!profiles) throw notProvided(instrument)
      // The same number picks the profile and fills FREQ, so they can't disagree: 600 sends the
      // average with NC=30 and the burst with NC=70, along with `FREQ=600`.
      return profilerScripts(
        `SETPLAN,MIAVG=60,AVG=1,DIAVG=0,VD=0,MV=10,SA=35.0,BURST=1,MIBURST=3600,DIBURST=0,SV=0.00,FN="Diag.orvex",SO=1,FREQ=${kiloHertz},NSTT=0`,
        ...profiles,
        `SETSPECTRUM,EN=1,${spectrum},NB=3,CH=123,CHFULL=1`,
      )
    }
    case 'pellix2':
      return pellix2Scripts(
        'SPECTRUM',
        'SETBURST,DURATION=100,MI=100,VEL=0,ECHO=0,SPECTRUM=1,ALTI=0,EXTSENS=0,AHRS=0,PROBE=0',
        `SETSPECTRUM,${spectrum},NB=3,CH=123`,
      )
    default:
      throw notProvided(instrument)
  }
}

export function getProbeCheckScripts(instrument: Instrument): Scripts {
  // Type comes first, so a virtual instrument of another type gets the error about its type.
  if (instrument.type !== 'pellix2') throw notProvided(instrument)
  if (instrument.isVirtual) throw new Error('Virtual instrument does not support ProbeCheck.')
  return pellix2Scripts('PROBE', 'SETBURST,MI=10,DURATION=10,VEL=0,ECHO=0,ALTI=0,EXTSENS=0,AHRS=0,PROBE=1,SPECTRUM=0')
}

/**
 * The order matters: the reset opens the script, since after the settings it would undo them, and
 * the save closes it so that it covers them all.
 */
function profilerScripts(...settings: string[]): Scripts {
  return { start: ['SETDEFAULT,ALL', ...settings, 'SAVE,ALL'].join('\n'), stop: 'SETDEFAULT,CONFIG\nSAVE,CONFIG' }
}

/** `burstPart` is what the settings switch on. The start saves nothing. */
function pellix2Scripts(burstPart: string, ...settings: string[]): Scripts {
  // Both callers start with `VEL=0`, so the stop sets `VEL=1` again. With PROBE its middle line is
  // `SETBURST,VEL=1,PROBE=0`, placed after the defaults are loaded and before the save.
  return {
    start: ['SETPLAN,SO=1', ...settings].join('\n'),
    stop: `LOADDEFAULT,CONFIG\nSETBURST,VEL=1,${burstPart}=0\nSAVE,CONFIG`,
  }
}

const notProvided = ({ type }: Instrument) => new Error(`Spectrum script for ${type} not provided.`)
