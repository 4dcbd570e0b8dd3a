/** Where an object of the stimulator stands. Actions store its ids, and describe themselves by its names. */
import type { Recording } from 'libs/varn-recordings/recording';

export interface ProtocolContext {
  recording: Recording;
  protocolId: string;
  protocolName: string;
  /** Only then is the stage worth a word. */
  multipleStages: boolean;
}
export interface StageContext extends ProtocolContext {
  stageId: string;
  stageName: string;
}
export interface WaveformContext extends StageContext {
  waveformId: string;
  waveformDisplayName: string;
}
export interface WaveformParameterContext extends WaveformContext {
  parameterId: string;
  parameterName: string;
}
export interface VariableContext extends ProtocolContext {
  variableId: string;
  variableName: string;
}
