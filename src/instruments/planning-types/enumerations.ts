/** What a deployment can be set to. The texts are stored in deployment documents and offered in this order. */

/** In kHz. */
export enum FrequencyType {
  FrequencyType55kHz = '55',
  FrequencyType100kHz = '100',
  FrequencyType250kHz = '250',
  FrequencyType500kHz = '500',
  FrequencyType1000khz = '1000',
  FrequencyType2000khz = '2000',
}

export enum HeadType {
  HeadGenericProfiler,
  HeadCurrentMeter,
  HeadDeepWaterCurrentMeter,
  HeadZCell,
  HeadBeam,
}

export enum RecorderSize {
  Recorder4GB = '4 GB',
  Recorder16GB = '16 GB',
  Recorder64GB = '64 GB',
  Recorder128GB = '128 GB',
  Recorder256GB = '256 GB',
}

export enum LedMode {
  OFF = 'Off',
  ON = 'On',
  ON24H = 'On for 24 hours',
}

export enum Bandwidth {
  Narrow = 'NARROW',
  Broad = 'BROAD',
  Ultra = 'ULTRA',
}

export enum SyncMode {
  MasterPellix = 'MASTER_PELLIX',
  MasterOther = 'MASTER_OTHER',
  SlavePPS = 'SLAVE_PPS',
}

export enum TriggerEdge {
  Rising = 'RISING',
  Falling = 'FALLING',
  Edge = 'EDGE',
}

export enum PlanType {
  Single = 'Single plan',
  Concurrent = 'Concurrent plan',
  // The last letter is a slip that stored documents have kept.
  Alternating = 'Alternating planW',
}

export enum SoundVelocityMode {
  Fixed = 'Fixed',
  Measured = 'Measured',
}

export enum LookingDirection {
  UpLooking = 'Up looking',
  DownLooking = 'Down looking',
  SideLooking = 'Side looking',
}

export enum MountingType {
  FixedFrame = 'Fixed frame',
  SubsurfaceBuoy = 'Subsurface buoy',
  SurfaceBuoy = 'Surface buoy',
  MooringLine = 'Mooring line',
}

export enum WaterRegion {
  CoastalWater = 'Coastal water',
  OpenOcean = 'Open ocean',
  ArcticRegion = 'Arctic region',
  DeepWater = 'Deep water',
}

export enum WaveClimate {
  NormalWaves = 'Normal waves',
  StrongWaves = 'Strong waves (Hs > 3m )',
}
