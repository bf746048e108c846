/*
 * Describes the Ondrel profilers and current meters as texts that `readGroups` understands. The
 * family's settings are laid over each other in order, shared ones first and its own last, and
 * each model then brings changes for its frequency and its kind. Where a text repeats a setting,
 * the later value holds, so the order of the texts matters.
 */
import { byFrequency } from './frequencies'
import type { ModelFamily } from './model'
import { basicCommands, basicSettings, dataFormats, pickSettings, profilerSettings } from './shared-settings'

/**
 * Shared groups that this family takes over. Some, such as BURST, INST and SPECTRUM, come again in
 * `ownSettings`, which therefore has to stand after them.
 */
const picked = 'TMBURST BURST TMWAVE TRIG TRIG1 WAVEPROC INST ALTERNATE SPECTRUM CLOCKZONE SWMETA'

/**
 * An indented line goes on with the group above it, so the two spaces matter. Limits in
 * parentheses replace earlier ones, and a value without them keeps those it had. ZCELL=0(0) allows
 * nothing but 0; the Z-Cell models widen it to (0;1), and without that they would refuse ZCELL=1.
 */
const ownSettings = `
PLAN FN="Data.odl"
EXTSENSOR EN=0(0;1) PWROUT="OFF"("OFF";"5V";"12V") TYPE="MicroCAT"("MicroCAT";"STM-S";"")
BURST DF=3(2;3;4;5;7;20;1;100;101;102;103;104;150;200;201;300;301;302;303;304;305;500;501;502;40;41)
GETHW FW=10005 FWMINOR=9 FPGA=315 BOOT=12 DIGITAL="D-4" INTERFACE="I-2" ANALOG="C-3" SENSOR="B-1" CRADLE=""
READPRESSINFO EQ=1 PLACE=0 FILE=0 DATE="2024-05-14" PMODE="PAA" PMIN=0 PMAX=30
AVG NC=20([1;128]) CS=1([0.3;4]) BD=0.4([0.1;20]) DF=7(3;7) CY="ENU"("BEAM";"XYZ";"ENU") PL=0([-20;0];-100)
  AI=60([1;300]) VP=0([0;0.1]) VR=2.5([1;5]) NPING=30([1;1200]) NB=3([1;3]) CH=123 MUX=0(0;1)
  BW="NARROW"("NARROW") ZCELL=0(0)
AVGZCELL BD=0.1([0.1;1]) CS=0.3([0.2;1]) PL=0([-20;0];-100) VR=2.5([1;5])
TMAVG EN=0(0;1) CD=1([1;10]) PD=1([1;100]) AVG=60([1;300];0) TV=1(0;1) TA=0(0;1) TC=0(0;1)
  CY="ENU"("BEAM";"XYZ";"ENU") FO=0(0;1) SO=0(0;1) DF=100(3;7;100;101;102;103;104;150;600;601;602) DISTILT=0(0;1)
  TPG=0(0;1) MAPBINS=0(0;1) CORRTH=50([0;100]) IMMO=0(0;1)
IMM EN=0(0;1) ID=1([0;99]) PL="LOW"("LOW";"HIGH") HOSTID="00"
WAVEPROC MODE="PUV"("PUV")
INST ORIENT="AUTOZUPDOWN"("AUTOXUPDOWN";"AUTOYUPDOWN";"AUTOZUPDOWN";"ZUP";"ZDOWN";"XUP";"XDOWN";"YUP";"YDOWN")
BURSTHR PROC=0(0;1) LAG=2([0.1;8]) SCORR=0([0;10]) NC=40([1;256]) CS=0.05([0.02;0.25]) BD=0.2([0.1;2])
  PL=0([-20;0];-100)
GETPRECISION AVGHORZ=0.6 BURSTHORZ=2.4 AVGBEAM=0.3 BURSTBEAM=1.2
GETPRECISION1 AVGHORZ=0.6 BURSTHORZ=2.4 AVGBEAM=0.3 BURSTBEAM=1.2
SPECTRUM BW="NARROW"("NARROW";"MEDIUM";"BROAD";"ULTRA";"FULL")
`

/** The upper cell that profilers with this head measure close to the surface. */
const withZCell = (kiloHertz: Parameters<typeof byFrequency>[0]) => ({
  changes: [byFrequency(kiloHertz), 'AVG ZCELL=1(0;1)'],
  // Two level beams at a right angle.
  ownGroups: 'GETXFAVGZCELL ROWS=2 COLS=2 M11=0.7071 M12=0.7071 M21=-0.7071 M22=0.7071',
})

/**
 * Stands after `byFrequency(2000)` in the changes, or that would put back its cell of 0.5 m. The
 * limit (1) allows a single cell: with these values it reaches from 0.35 m to 1.1 m.
 */
const currentMeter = `
AVG NC=1(1) CS=0.75([0.25;2]) BD=0.35([0.35;5])
BURST NC=1(1) CS=0.75([0.25;2]) BD=0.35([0.35;5])
READPRESSINFO PMAX=50
`

/**
 * The first model is the one found when no name is given. For the deep water model PMAX goes from
 * 30 to 50 and then to 600, as its last change comes after `currentMeter`.
 */
export const ondrel2: ModelFamily = {
  settings: [basicSettings, profilerSettings, pickSettings(picked), ownSettings],
  acknowledged: `${basicCommands} WBSN FWRITE STOREHEADERTM TRIG`,
  listings: { LISTDF: dataFormats },
  models: [
    { name: 'Ondrel Profiler 1 MHz S1VP', serialNumber: 100123, changes: [byFrequency(1000)] },
    { name: 'Ondrel Profiler 400 kHz S4VP', serialNumber: 100401, changes: [byFrequency(400)] },
    { name: 'Ondrel Profiler 600 kHz S6VP', serialNumber: 100601, changes: [byFrequency(600)] },
    { name: 'Ondrel Profiler 2 MHz S2VP', serialNumber: 100201, changes: [byFrequency(2000)] },
    { name: 'Ondrel Profiler Z-Cell 400 kHz S4VZ', serialNumber: 100411, ...withZCell(400) },
    { name: 'Ondrel Profiler Z-Cell 600 kHz S6VZ', serialNumber: 100611, ...withZCell(600) },
    { name: 'Ondrel Profiler Z-Cell 1 MHz S1VZ', serialNumber: 100111, ...withZCell(1000) },
    { name: 'Ondrel Current Meter 2 MHz S2VC', serialNumber: 100221, changes: [byFrequency(2000), currentMeter] },
    {
      name: 'Ondrel Deep Water 2 MHz D2VC',
      serialNumber: 100231,
      changes: [byFrequency(2000), currentMeter, 'READPRESSINFO PMAX=600'],
    },
  ],
}
