import { type MainWindow, openWindowWith } from 'app/projects/testing/main-window';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { DeviceRecordingImpl, kDeviceRecordingId } from '../device-recording-model';

/** A main window without its page, whose projects have real recordings. */
export const openProjectWindow = (...services: Omit<Service, 'name'>[]): MainWindow =>
  openWindowWith({ models: [{ id: kDeviceRecordingId, modelFactory: () => new DeviceRecordingImpl() }] }, ...services);
