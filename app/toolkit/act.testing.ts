import './effects.ts';
import { act } from 'preact/test-utils';
import React from 'react';

// Whoever renders in a test finds here how to wait until the view has come to rest.
Object.assign(React, { act });
